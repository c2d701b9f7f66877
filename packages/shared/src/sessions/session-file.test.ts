/*
 * Writes session files to temporary folders, in part damages, moves or edits them as text, and
 * checks what the readers still get out of them. `sessionIn` supplies the path and a minimal
 * session for nearly all of this. The last two tests need no file: they check the header that is
 * derived from a session and the preview taken from its messages.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { storedToMessage } from './message-mapping'
import type { StoredMessage } from './message-types'
import { readSessionHeader, readSessionJsonl, writeSessionJsonl } from './session-file'
import { createSessionHeader, EMPTY_TOKEN_USAGE, extractPreview } from './session-header'
import type { StoredSession } from './session-types'

/**
 * Creates the folder but not the file, so that a test can write it with `writeSessionJsonl` or put
 * raw text there. `fields` come last and override the defaults.
 */
function sessionIn(
  root: string,
  fields: Partial<StoredSession> = {},
): { path: string; session: StoredSession } {
  const folder = join(root, 'sessions', '260105-calm-river')
  mkdirSync(folder, { recursive: true })
  const session = {
    id: '260105-calm-river',
    workspaceRootPath: root,
    messages: [],
    tokenUsage: { ...EMPTY_TOKEN_USAGE },
    ...fields,
  }
  return { path: join(folder, 'session.jsonl'), session }
}

const newRoot = (): string => mkdtempSync(join(tmpdir(), 'session-file-'))
const user = (id: string, content = 'Hello'): StoredMessage => ({ id, type: 'user', content, timestamp: 1 })

test('a session that has moved finds the paths into its own folder at the new place', () => {
  // "$&" has a meaning of its own in a replacement text, and a quotation mark in JSON.
  const [oldRoot, newPlace] = [newRoot(), join(newRoot(), 'a "new" $& place')]
  const { path, session } = sessionIn(oldRoot)
  const planPath = join(dirname(path), 'plans', 'p.md')
  // Lies outside the session's folder, and has to come back unchanged as well.
  session.workingDirectory = join(homedir(), 'project')
  session.sdkCwd = dirname(path)
  session.messages = [{ ...user('m1'), planPath }]
  writeSessionJsonl(path, session)
  expect(readFileSync(path, 'utf8')).not.toContain(dirname(path))
  // The session sets no `lastUsedAt`, yet reading it back yields one, so any number will do.
  expect(readSessionJsonl(path)).toMatchObject({ ...session, lastUsedAt: expect.any(Number) as number })

  renameSync(oldRoot, newPlace)
  // A function as replacement, because `replace` would expand the "$&" of a plain string to the
  // matched text.
  const moved = path.replace(oldRoot, () => newPlace)
  const read = readSessionJsonl(moved)
  expect(read?.sdkCwd).toBe(dirname(moved))
  expect(read?.messages[0]?.planPath).toBe(join(dirname(moved), 'plans', 'p.md'))
})

test('odd values in a file cost only themselves', () => {
  const { path, session } = sessionIn(newRoot(), { name: 'Sales', hasUnread: true })
  const selectors = [{ type: 'text-quote', exact: 'Hello' }]
  const annotation = { id: 'n', target: { selectors, source: {} } }
  // One good annotation sits beside the null, to show that a list loses its bad entries and not
  // the whole of it.
  const odd = { attachments: {}, textElements: [{ type: 'file' }], annotations: [null, annotation] }
  writeSessionJsonl(path, { ...session, messages: [{ ...user('m1'), ...odd, timestamp: 'now' } as never] })
  const text = readFileSync(path, 'utf8')
  // Put in after writing, so that these values reach the reader without passing through the
  // writer.
  writeFileSync(path, text.replace('"hasUnread":true', '"hasUnread":true,"labels":5,"lastMessageAt":"x"'))

  const header = readSessionHeader(path)!
  expect(header).toMatchObject({ name: 'Sales', hasUnread: true })
  expect(Object.keys(header)).not.toEqual(expect.arrayContaining(['labels', 'lastMessageAt']))
  // `readSessionJsonl` checks a message's id, type and content; the other odd fields are sorted
  // out by `storedToMessage`. The timestamp 'now' gives way to a number.
  const [message] = readSessionJsonl(path)!.messages.map(storedToMessage)
  expect(message).toEqual({
    ...{ id: 'm1', role: 'user', content: 'Hello', timestamp: expect.any(Number) as number },
    ...{ textElements: [], annotations: [annotation] },
  })
})

test('a header of any length is found, and a damaged message costs only itself', () => {
  // "ü" takes two bytes, so the name alone fills 60,000. The reader's buffer has to grow from
  // 4,096 bytes to 16,384 and then 65,536 before it finds the line's end.
  const { path, session } = sessionIn(newRoot(), { name: 'ü'.repeat(30_000) })
  session.messages = [user('m1'), user('m2')]
  writeSessionJsonl(path, session)
  expect(readSessionHeader(path)).toMatchObject({ name: session.name, messageCount: 2 })

  const text = readFileSync(path, 'utf8')
  // Cutting ten characters breaks the JSON of m2. The line `null` parses but is no record, and m3
  // has an object for content, which is kept as JSON text.
  writeFileSync(path, `${text.slice(0, -10)}\nnull\n{"id":"m3","type":"user","content":{"text":"Hi"}}\n`)
  expect(readSessionJsonl(path)?.messages.map(({ id, content }) => [id, content])).toEqual([
    ['m1', user('m1').content],
    ['m3', '{"text":"Hi"}'],
  ])
})

test('a file that nobody can read is kept when another takes its place', () => {
  const { path, session } = sessionIn(newRoot())
  writeFileSync(path, 'not a header\n{"id":"m1"}\n')
  expect(readSessionHeader(path)).toBeNull()
  expect(readSessionJsonl(path)).toBeNull()
  // Keeps the expected warning out of the test's output and counts it.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  writeSessionJsonl(path, session)
  expect(warn).toHaveBeenCalledOnce()
  // The exact list also shows that the atomic write leaves no temporary file behind. It is sorted
  // because the order of a folder's entries isn't guaranteed.
  expect(readdirSync(dirname(path)).sort()).toEqual(['session.jsonl', 'session.jsonl.damaged'])
  expect(readFileSync(`${path}.damaged`, 'utf8')).toContain('not a header')
})

test('headers drop what older versions stored', () => {
  const { path } = sessionIn(newRoot())
  // Starts with a byte order mark and has no line break, so the header ends where the file does.
  writeFileSync(
    path,
    '\uFEFF{"id":"s","workspaceRootPath":"~/w","model":"m","permissionMode":"ask","todoState":"done"}',
  )
  expect(readSessionHeader(path)).toEqual({ id: 's', workspaceRootPath: '~/w', todoState: 'done' })
  expect(readSessionJsonl(path)).toEqual({
    id: 's',
    workspaceRootPath: join(homedir(), 'w'),
    messages: [],
    tokenUsage: EMPTY_TOKEN_USAGE,
  })
})

test('the header sums up the messages, unless the engine keeps them', () => {
  const messages: StoredMessage[] = [
    user('m1'),
    { id: 'm2', type: 'assistant', content: 'Final', timestamp: 2 },
    { id: 'm3', type: 'assistant', content: 'Thinking', timestamp: 3, isIntermediate: true },
    { id: 'm4', type: 'info', content: 'Note', timestamp: 4 },
  ]
  const { session } = sessionIn(newRoot(), { messages, lastUsedAt: 5, createdAt: 6 })
  // All four messages count. The final one is m2, as m3 is intermediate and m4 a note, and with a
  // note at the end there is no last role.
  expect(createSessionHeader(session)).toMatchObject({
    messageCount: 4,
    lastMessageRole: undefined,
    preview: 'Hello',
    lastFinalMessageId: 'm2',
  })
  // For a session kept by the engine even `createdAt` and `lastUsedAt` are left out, and the last
  // role is stored only when it is 'plan'.
  const keepWith = (lastMessageRole: 'plan' | 'assistant') =>
    Object.keys(createSessionHeader({ ...session, lastMessageRole, isKeptByEngine: true }))
  expect(keepWith('assistant')).toEqual(['id', 'workspaceRootPath'])
  expect(keepWith('plan')).toEqual(['id', 'workspaceRootPath', 'lastMessageRole'])
})

// The title shows the row's index, since one content is 300,000 characters long. A message of
// nothing but mentions has no preview, and a "<" that opens no tag stays.
test.each([
  [
    '<edit_request>\nlong\n</edit_request>Compare [skill:sql-check] sales\n with [file:/tmp/a.csv] last <b>year</b>',
    'Compare sales with last year',
  ],
  ['[skill:pack:check] [source:crm] [folder:/tmp]', undefined],
  ['[skill:two words] 1 < 2', '[skill:two words] 1 < 2'],
  ['Orders of <100 or >500 €', 'Orders of <100 or >500 €'],
  ['x'.repeat(200), 'x'.repeat(150)],
  // Must not take minutes.
  ['<'.repeat(300_000), '<'.repeat(150)],
])('preview of a message (%#)', (content, preview) => {
  // The preview comes from the first user message: the assistant's before it is passed over, and
  // m2 doesn't step in when m1 yields nothing.
  expect(extractPreview([{ ...user('a1'), type: 'assistant' }, user('m1', content), user('m2')])).toBe(
    preview,
  )
})
