/*
 * Calls the session tools through one pool by full name and raw arguments, as an agent would, and
 * compares the answers. The folders are real, while the app behind the tools is played by
 * callbacks registered for session s1. These are dropped before each test, so a test registers
 * just what it needs. Workspace, pool and saved preferences are not reset in between.
 */
import { loadPreferences } from '@lumet/shared/config/preferences/preferences'
import { ensureSessionDir } from '@lumet/shared/sessions/session-folders'
import { execFileSync } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import {
  mergeSessionScopedToolCallbacks,
  unregisterSessionScopedToolCallbacks,
} from './session-tool-callbacks'
import { createSessionToolPool } from './session-tool-pool'

const workspace = mkdtempSync(join(homedir(), 'workspace-'))
/**
 * The first test writes straight into the plans subfolder, so it relies on this call having made
 * that too.
 */
const folder = ensureSessionDir(workspace, 's1')
/**
 * The ID must be the one under which the callbacks are registered. The pool looks them up at each
 * call, so tests can register them later than this.
 */
const pool = createSessionToolPool({ id: 's1' }, workspace)
const call = (name: string, args = {}) => pool.callTool(`mcp__session__${name}`, args)

beforeEach(() => unregisterSessionScopedToolCallbacks('s1'))

test('only a readable file of the plans folder becomes a plan', async () => {
  const onPlanSubmitted = vi.fn()
  mergeSessionScopedToolCallbacks('s1', { onPlanSubmitted })
  const plan = join(folder, 'plans/plan.md')
  const pipe = join(folder, 'plans/pipe')
  // A pipe exists and lies in the right folder, but is no regular file. A plain read of it would
  // wait for a writer and hang the test.
  execFileSync('mkfifo', [pipe])
  const submit = async (planPath: string) => (await call('SubmitPlan', { planPath })).content
  // Asked before the file is written. The same path is accepted at the end, so only the absence of
  // the file can be the reason here.
  expect(await submit(plan)).toContain('Plan file not found')
  writeFileSync(plan, '# Plan')
  writeFileSync(join(folder, 'other.md'), '')
  // The file exists, so it is refused for its place. `join` has already folded the "..", and the
  // tool gets the path of other.md in the session folder.
  expect(await submit(join(folder, 'plans/../other.md'))).toContain('must be inside')
  expect(await submit(pipe)).toContain('[ERROR] Failed to read plan file: ')
  expect(onPlanSubmitted).not.toHaveBeenCalled()
  expect(await submit(plan)).toBe('Plan submitted for review. Waiting for user feedback.')
  expect(onPlanSubmitted).toHaveBeenCalledExactlyOnceWith(plan)
})

test('labels are set only when all of them are known, and on a session that exists', async () => {
  const setSessionLabelsFn = vi.fn()
  // Has to come before the callbacks are registered: it shows the answer of a tool whose callback
  // is absent.
  expect((await call('set_session_labels', { labels: [] })).content).toContain('not available')
  mergeSessionScopedToolCallbacks('s1', {
    setSessionLabelsFn,
    // Knows no session, so a call that names one is refused, while a call without an ID still goes
    // through.
    getSessionInfoFn: () => undefined,
    // Takes each label but "x" and puts it in lower case: ['Bug', 'x'] gives ['bug'] as resolved
    // and ['x'] as unknown.
    resolveLabelsFn: (_id, labels) => ({
      resolved: labels.filter((label) => label !== 'x').map((label) => label.toLowerCase()),
      unknown: labels.filter((label) => label === 'x'),
      available: ['bug'],
      reasons: new Map(),
    }),
  })
  // "Bug" alone would pass, but one unknown label stops the whole call.
  expect((await call('set_session_labels', { labels: ['Bug', 'x'] })).content).toContain(
    '  - "x" — unknown label',
  )
  expect(await call('set_session_labels', { sessionId: 'gone', labels: [] })).toEqual({
    content: '[ERROR] Session not found: gone',
    isError: true,
  })
  // A misspelt argument with a value is refused, not ignored: the labels meant for s2 would else
  // land on the current session.
  expect((await call('set_session_labels', { session_id: 's2', labels: [] })).content).toContain(
    'there is no session_id, only sessionId, labels',
  )
  expect(setSessionLabelsFn).not.toHaveBeenCalled()
  // What models add for other programs, and leave empty, costs no second call.
  const added = { sessionId: '', session_id: null, description: 'Mark it', run_in_background: false }
  expect((await call('set_session_labels', { ...added, labels: ['Bug'] })).content).toBe(
    'Labels set on current session: bug',
  )
  // The empty sessionId arrives as undefined, which means the own session, and the label arrives
  // as the resolver spelled it.
  expect(setSessionLabelsFn).toHaveBeenCalledExactlyOnceWith(undefined, ['bug'])
})

test('sessions are listed with their dates', async () => {
  // Months count from 0 in `Date.UTC`, so 10 is November, and the answer below reads 2026-11-30.
  const session = { id: 's2', name: 'Sales', labels: [], status: 'todo', createdAt: Date.UTC(2026, 10, 30) }
  mergeSessionScopedToolCallbacks('s1', {
    listSessionsFn: async () => ({ total: 1, returned: 1, sessions: [session] }),
  })
  expect((await call('list_sessions')).content).toContain('"createdAt": "2026-11-30T00:00:00.000Z"')
})

test('a message to another session says where it comes from', async () => {
  const sendDadudMessageFn = vi.fn(async () => ['/gone.csv'])
  mergeSessionScopedToolCallbacks('s1', { sendDadudMessageFn })
  const send = async (sessionId: string, message = 'Hi') =>
    (await call('send_dadud_message', { sessionId, message })).content
  expect(await send('s1')).toContain('Cannot send a message to your own session')
  expect(await send('s2', ' ')).toBe('[ERROR] message is required.')
  // `[^]` matches line breaks too, which a dot would not, and the answer runs over two lines.
  expect(await send('s2')).toMatch(/Message sent to session s2[^]*did not get[^]*gone\.csv/)
  const text =
    '[Message from session "s1" (s1)]\nUse send_dadud_message with sessionId "s1" to reply.\n\n---\n\nHi'
  // No getSessionInfoFn is registered, so the ID stands in for the sender's name as well. The two
  // refused calls before never got this far.
  expect(sendDadudMessageFn).toHaveBeenCalledExactlyOnceWith('s2', text, undefined)
})

test('what the agent learns of the user is kept; an empty text clears nothing', async () => {
  const update = async (args: object) => (await call('update_user_preferences', args)).content
  // Fields are named in the tool's order, not in that of the arguments: country was given before
  // city.
  expect(await update({ name: 'Ann', country: 'France', city: 'Lyon' })).toBe(
    'Updated user preferences: name, location.city, location.country',
  )
  expect(await update({ name: '' })).toContain('No preferences were updated')
  expect(await update({ city: 'Paris', includeCoAuthoredBy: 'False' })).toBe(
    'Updated user preferences: includeCoAuthoredBy, location.city',
  )
  // A new city leaves the country as it was, and the text "False" is stored as the boolean.
  expect(loadPreferences()).toMatchObject({
    name: 'Ann',
    location: { city: 'Paris', country: 'France' },
    includeCoAuthoredBy: false,
  })
  await update({ notes: 'Likes maps.' })
  expect(await update({ notes: 'Sells tea.' })).toContain('took the place of these: "Likes maps."')
  // The new text contains the old note, so nothing is reported as replaced.
  expect(await update({ notes: 'Sells tea. Likes maps.' })).toBe('Updated user preferences: notes')
})

test('wrong arguments and unknown tools reach no handler', async () => {
  expect((await call('set_session_labels', { labels: 'bug' })).content).toContain(
    '[ERROR] Wrong arguments for set_session_labels',
  )
  // Plain objects inherit a member of this name, but no tool bears it.
  expect(await call('toString')).toMatchObject({ isError: true })
  // A tool behind a feature flag is refused when called by name, not just left out of the list.
  expect(await call('send_developer_feedback', { message: 'Hi' })).toMatchObject({ isError: true })
})

test('scripts are offered in the languages that are installed, and in any where there is none', () => {
  // The session folder holds no runtimes, so none is found and the schema keeps its full choice.
  vi.stubEnv('PATH', folder)
  const listLanguages = () =>
    ['transform_data', 'script_sandbox'].map((name) => {
      const tool = pool.getProxyToolDefs().find((each) => each.name.endsWith(name))
      return (tool!.inputSchema.properties!.language as { enum: string[] }).enum
    })
  expect(listLanguages()).toEqual(Array(2).fill(['python3', 'node', 'bun']))
  // Names the Node that runs this test, which is found although PATH still leads nowhere. The list
  // is made anew at each call, so the same pool shows the change.
  vi.stubEnv('LUMET_NODE', process.execPath)
  expect(listLanguages()).toEqual(Array(2).fill(['node']))
  vi.unstubAllEnvs()
})
