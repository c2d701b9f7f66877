/*
 * Runs sessions through bundling, validation and restoring on real temporary folders. The first
 * two tests build a session folder, serialize it and compare the bundle with what was put there.
 * The others feed single files, good and bad, to the validator and to the restorer.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
  statSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { MAX_BUNDLE_SIZE_BYTES, restoreFiles, validateBundleFile } from '../utils/bundle-files'
import type { StoredMessage } from './message-types'
import { expandBundleMessages, serializeSession, validateBundle } from './session-bundle'
import { writeSessionJsonl } from './session-file'
import { ensureSessionDir } from './session-folders'
import { EMPTY_TOKEN_USAGE } from './session-header'

const newFolder = (): string => mkdtempSync(join(tmpdir(), 'bundle-'))
const tokenUsage = { ...EMPTY_TOKEN_USAGE }

test('a session travels with its side files, and its paths lead into the new folder', async () => {
  const root = newFolder()
  const folder = ensureSessionDir(root, 's1')
  // The first message points into the session's folder, so its path has to be rewritten. The
  // second shows a file from outside, of which only the copy under `.shown` can travel.
  const messages: StoredMessage[] = [
    { id: 'm1', type: 'plan', content: '', timestamp: 1, planPath: join(folder, 'plans/p.md') },
    {
      ...{ id: 'm2', type: 'assistant', content: '![](/a.png)', timestamp: 2 },
      shownFiles: [{ place: 0, path: '/a.png', size: 1, modifiedAt: 1, copy: '.shown/a.png' }],
    },
  ]
  // With `sdkCwd` set to the folder too, the header has a path to rewrite as well as the messages.
  const session = { id: 's1', workspaceRootPath: root, createdAt: 1, sdkCwd: folder, messages, tokenUsage }
  writeSessionJsonl(join(folder, 'session.jsonl'), session)
  mkdirSync(join(folder, 'tmp'))
  mkdirSync(join(folder, '.shown'))
  // Each file holds its own relative path as its text, which later tells whether the right one was
  // restored.
  for (const file of [
    'plans/p.md',
    'attachments/ü.png',
    '.shown/a.png',
    '.shown/of-an-answer-that-was-replaced.png',
    '.DS_Store',
    'tmp/x',
    'session.jsonl.tmp',
  ]) {
    writeFileSync(join(folder, file), file)
  }
  writeFileSync(join(folder, 'run.sh'), '#!/bin/sh', { mode: 0o755 })
  writeFileSync(join(folder, 'tool'), '\x7fELF\x02', { mode: 0o755 })
  const bundle = serializeSession(root, 's1')
  if (!bundle) throw new Error('no bundle')
  // Validated after a trip through JSON, as a receiver would get it.
  expect(validateBundle(JSON.parse(JSON.stringify(bundle)))).toBe(true)
  expect(JSON.stringify(bundle)).not.toContain(folder)
  // Side files come first, shown copies last. The replaced answer's copy stays behind because no
  // message names it; `tmp` and the temporary session file are skipped by name.
  expect(bundle.files.map((file) => file.relativePath)).toEqual([
    'attachments/ü.png',
    'plans/p.md',
    'run.sh',
    'tool',
    '.shown/a.png',
  ])

  const target = newFolder()
  await restoreFiles(target, bundle.files)
  const [plan] = expandBundleMessages(bundle.session.messages, target)
  expect(readFileSync(plan?.planPath ?? '', 'utf8')).toBe('plans/p.md')
  // The mask leaves the owner's execute bit: set for the two programs, clear for the plan.
  const modes = ['run.sh', 'tool', 'plans/p.md'].map((file) => statSync(join(target, file)).mode & 0o100)
  expect(modes).toEqual([0o100, 0o100, 0])

  // Once `.shown` is a link, its copies are left out, but the other four files still go along.
  renameSync(join(folder, '.shown'), join(root, 'elsewhere'))
  symlinkSync(join(root, 'elsewhere'), join(folder, '.shown'))
  expect(serializeSession(root, 's1')?.files).toHaveLength(4)
})

test('what the engine keeps comes from the loaded session', () => {
  const root = newFolder()
  const folder = ensureSessionDir(root, 's1')
  // This header has no `createdAt` and no messages follow it, so the bundle made from the file
  // alone doesn't validate.
  writeFileSync(join(folder, 'session.jsonl'), '{"id":"s1","workspaceRootPath":"/w","sdkSessionId":"e"}\n')
  const messages: StoredMessage[] = [{ id: 'm1', type: 'user', content: 'Hi', timestamp: 1 }]
  expect(validateBundle(serializeSession(root, 's1'))).toBe(false)
  const bundle = serializeSession(root, 's1', { name: 'Named', createdAt: 1, messages, tokenUsage })
  // The ids and the root come from the file's first line, the rest from the loaded session.
  // `toEqual` overlooks the times that are undefined.
  expect(bundle?.session).toEqual({
    header: { id: 's1', workspaceRootPath: '/w', sdkSessionId: 'e', name: 'Named', createdAt: 1, tokenUsage },
    messages,
  })
  expect(validateBundle(bundle)).toBe(true)

  writeFileSync(join(folder, 'data', 'big'), '')
  // Stretches the empty file to one byte over the limit without writing that much data.
  truncateSync(join(folder, 'data', 'big'), MAX_BUNDLE_SIZE_BYTES + 1)
  expect(serializeSession(root, 's1')).toBeNull()
})

// Each row replaces fields of a valid file; null means accepted. Two dots inside a name, as in
// `a..b`, are no step upwards.
test.each([
  [{ relativePath: 'a..b/c' }, null],
  [{ relativePath: '' }, 'Missing or invalid relativePath'],
  [{ relativePath: 'a/../b' }, 'Path traversal detected: a/../b'],
  [{ relativePath: '/etc/x' }, 'Absolute path not allowed: /etc/x'],
  [{ relativePath: 'a\\b' }, 'Backslash path separator not allowed: a\\b'],
  [{ relativePath: 'a//b' }, 'Invalid path (double slash): a//b'],
  [{ contentBase64: undefined }, 'Invalid contentBase64 for a'],
  [{ contentBase64: 'YW?j' }, 'Invalid base64 encoding for a'],
  [{ size: -1 }, 'Invalid size for a'],
  [{ size: 4 }, 'Size mismatch for a: declared 4, actual 3'],
])('file %j: %s', (fields, refusal) => {
  expect(validateBundleFile({ relativePath: 'a', contentBase64: 'YWJj', size: 3, ...fields })).toBe(refusal)
})

test('no file leaves the target folder', async () => {
  const [target, outside] = [newFolder(), newFolder()]
  symlinkSync(outside, join(target, 'link'), 'dir')
  const file = (relativePath: string): { relativePath: string; contentBase64: string; size: number } => ({
    relativePath,
    contentBase64: 'YWJj',
    size: 3,
  })
  // Files are restored in turn, so the first one is already written when the second is refused.
  await expect(restoreFiles(target, [file('a.txt'), file('../b.txt')])).rejects.toThrow(
    'Invalid bundle file: Path traversal',
  )
  expect(readFileSync(join(target, 'a.txt'), 'utf8')).toBe('abc')
  // The path itself looks harmless here: only following the link shows that it leads outside.
  await expect(restoreFiles(target, [file('link/b.txt')])).rejects.toThrow(
    'Path escapes target directory: link/b.txt',
  )
  expect(existsSync(join(outside, 'b.txt'))).toBe(false)
})
