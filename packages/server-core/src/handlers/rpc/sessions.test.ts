/*
 * Tests the session requests through the registered handlers, with a stubbed session manager and a
 * mock that records pushes. The files, notes and watch tests work on real folders, the timeout
 * test on fake timers. The tests share the folders and the push mock, and run in order: the watch
 * test changes a file that the files test has written. Tests that need other operations of the
 * manager build their own set of calls.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { updatePreferences } from '@lumet/shared/config/preferences/preferences'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { SessionOperations } from '../../sessions/session-operations'
import { createHandlerCalls } from '../fixtures/handler-calls'
import type { HandlerWindowManager } from '../handler-deps'
import { cleanupSessionFileWatchForClient } from './session-folder-watch'
import { waitForSessionListExternalRefresh } from './session-list-refresh'

/**
 * Real folders for the sessions "one" and "two". Any other id, such as "gone", stands for a
 * session that doesn't exist.
 */
const folders: Record<string, string> = Object.fromEntries(
  ['one', 'two'].map((id) => [id, mkdtempSync(join(homedir(), 'session-'))]),
)
const manager = {
  waitForInit: () => Promise.resolve(),
  getSessionPath: (id: string) => folders[id] ?? null,
  // Fails for every id, so each message sent through the shared calls takes the path of a failed
  // delivery.
  deliverMessage: (id: string) => Promise.reject(new Error(`Session ${id} not found`)),
  exportSession: () => Promise.resolve(null),
  importSession: () => Promise.resolve({ sessionId: 'new', warnings: [] }),
} as unknown as SessionOperations

const { call, callAs, push, log } = createHandlerCalls(manager)

afterEach(() => {
  // Without this, the wait in the watch test could hang on the fake timers of an earlier test.
  vi.useRealTimers()
  // The mock is shared, so the counts of calls below hold only if each test starts from none.
  push.mockClear()
})

test('a message that can not be sent is answered, and its failure pushed to the sender alone', async () => {
  const sent = callAs({ workspaceId: 'ws' }, 'sessions:sendMessage', 'gone', 'Hello')
  await expect(sent).resolves.toEqual({ started: true })
  // The answer says only that sending has started; the failure follows as two pushes, which may
  // come after it.
  await vi.waitFor(() => expect(push).toHaveBeenCalledTimes(2))
  const where = { sessionId: 'gone', workspaceId: 'ws' }
  const target = { to: 'client', clientId: 'ana' }
  // The order matters: the error comes first, then the "complete" that ends the turn. Both go to
  // the sender's client id and not to the workspace.
  expect(push.mock.calls).toEqual([
    ['session:event', target, { type: 'error', error: 'Session gone not found', ...where }],
    ['session:event', target, { type: 'complete', ...where }],
  ])
})

// Each row holds a request and a part of the error it must bring. The rows cover values that the
// types would forbid but a client can still send, as well as a missing command, workspace or
// session.
test.each([
  [
    ['sessions:command', 'one', { type: 'setThinkingLevel', level: 'think' }],
    "Invalid thinking level: think. Valid values: 'off', 'low', 'medium', 'high', 'xhigh', 'max'",
  ],
  [['sessions:command', 'one', { type: 'setLabels', labels: [{}] }], 'Not a list of texts: [{}]'],
  [['sessions:command', 'one', { type: 'nope' }], 'Unknown session command: {"type":"nope"}'],
  [['sessions:command', 'one'], 'Unknown session command: undefined'],
  [['sessions:sendMessage', 'one', { text: 'Hello' }], 'The message is no text'],
  [['sessions:import', '', {}, 'move'], 'targetWorkspaceId is required'],
  [['sessions:import', 'ws', {}, 'copy'], 'Invalid dispatch mode: copy'],
  [['sessions:export', 'one'], 'No workspace context'],
  [['sessions:setNotes', 'gone', 'x'], 'Session not found: gone'],
] as [[string, ...unknown[]], string][])('%j is refused', async (request, message) => {
  await expect(call(...request)).rejects.toThrow(message)
})

test('other windows hear of a branch, which holds a conversation from its start, but not of an empty chat', async () => {
  const createSession = () => Promise.resolve({ id: 'new', workspaceId: 'ws' } as Session)
  const { callAs, push } = createHandlerCalls({ createSession })
  await callAs({ clientId: 'ana' }, 'sessions:create', 'ws', {})
  // An empty chat was created by the line above, so this has to be checked before the branch is
  // made, whose push would hide the difference.
  expect(push).not.toHaveBeenCalled()
  await callAs({ clientId: 'ana' }, 'sessions:create', 'ws', { branchFromSessionId: 'one' })
  // The creator is left out, since the answer to the request already tells them of the new
  // session.
  const others = { to: 'workspace', workspaceId: 'ws', exclude: 'ana' }
  const created = { type: 'session_created', sessionId: 'new', workspaceId: 'ws' }
  expect(push).toHaveBeenCalledWith('session:event', others, created)
})

test("days are counted by the clock that the app's user chose, and a colleague's by their own", async () => {
  updatePreferences({ timezone: 'Asia/Tokyo' })
  const deliverMessage = vi.fn<SessionOperations['deliverMessage']>(() => Promise.resolve())
  // Makes ana the app's own user and bo a colleague on another machine.
  const windowManager = { isOwnWindow: ({ clientId }) => clientId === 'ana' } as HandlerWindowManager
  const updateMessageContent = vi.fn<SessionOperations['updateMessageContent']>(() => Promise.resolve())
  const { callAs } = createHandlerCalls({ deliverMessage, updateMessageContent }, { windowManager })
  // Both clients send UTC, so a result of Asia/Tokyo can only come from the preferences.
  const edit = { type: 'updateMessageContent', messageId: 'm', content: 'Today?', timeZone: 'UTC' }
  for (const clientId of ['ana', 'bo']) {
    await callAs({ clientId }, 'sessions:sendMessage', 'one', 'Hi', null, null, { timeZone: 'UTC' })
    await callAs({ clientId }, 'sessions:command', 'one', edit)
  }
  // The zone travels in the options of the third argument; for edits, it is the fifth argument
  // itself.
  const zones = deliverMessage.mock.calls.map(([, , { options } = {}]) => options?.timeZone)
  expect(zones).toEqual(['Asia/Tokyo', 'UTC'])
  expect(updateMessageContent.mock.calls.map((call) => call[4])).toEqual(zones)
})

test('a list waits for the engine, but neither for ever nor in vain', async () => {
  vi.useFakeTimers()
  // This refresh never settles, so only the timeout can end the wait. The clock must be moved
  // before the promise is awaited, or the test would hang.
  const waiting = waitForSessionListExternalRefresh(new Promise(() => {}), { log })
  await vi.advanceTimersByTimeAsync(5000)
  await waiting
  expect(log.warn.mock.lastCall![0]).toContain('(all) is still running after 5000ms')
  // A refresh that fails is logged and ends the wait at once; the call still resolves, or this
  // line would throw.
  await waitForSessionListExternalRefresh(Promise.reject(new Error('engine gone')), { log })
  expect(log.warn.mock.lastCall![0]).toBe('Session list external refresh failed:')
  // Shows that the timeout is cleared when the refresh settles first, and no late warning can
  // follow.
  expect(vi.getTimerCount()).toBe(0)
})

test("the files of a session's folder, and its notes", async () => {
  const folder = folders.one!
  // By its raw name this file would come after b.txt. It is expected before it, because sorting
  // goes by the name that people read, A.txt.
  const attached = 'f0000000-0000-4000-8000-000000000000_A.txt'
  // `plans` and `z/deep` stay empty and must be missing from the result, while `z` stays because
  // of its file.
  for (const name of ['plans', 'z', 'z/deep']) mkdirSync(join(folder, name))
  for (const name of ['session.jsonl', '.hidden', 'b.txt', attached, 'z/data.csv']) {
    writeFileSync(join(folder, name), 'abc')
  }
  symlinkSync(join(folder, 'nowhere'), join(folder, 'dangling'))
  // Each file holds "abc", hence the size of 3.
  const file = (name: string) => ({
    name: name.split('/').at(-1),
    path: join(folder, name),
    type: 'file',
    size: 3,
  })
  expect(await call('sessions:getFiles', 'one')).toEqual([
    { name: 'z', path: join(folder, 'z'), type: 'directory', children: [file('z/data.csv')] },
    file(attached),
    file('b.txt'),
  ])
  expect(await call('sessions:getFiles', 'gone')).toEqual([])

  expect(await call('sessions:getNotes', 'one')).toBe('')
  await call('sessions:setNotes', 'one', 'Remember')
  expect(await call('sessions:getNotes', 'one')).toBe('Remember')
  // What can't be read must not look empty: the next save would erase it.
  mkdirSync(join(folders.two!, 'notes.md'))
  // A folder by the name of the notes file exists but can't be read as one, so the request must
  // fail instead of giving empty notes.
  await expect(call('sessions:getNotes', 'two')).rejects.toThrow('not a regular file')
})

test('each client hears of changes in the one folder that it watches', async () => {
  // Far enough from the changes of the tests before.
  await sleep(50)
  const bob = { clientId: 'bob' }
  await call('sessions:watchFiles', 'one')
  // Replaces ana's watch on "one", which is why the later change there must reach bob alone.
  await call('sessions:watchFiles', 'two')
  await callAs(bob, 'sessions:watchFiles', 'one')
  // The session's own file is ignored under its temporary name too, so this write must not bring
  // ana a notice.
  writeFileSync(join(folders.two!, 'session.jsonl.tmp'), '')
  writeFileSync(join(folders.one!, 'z/data.csv'), 'changed')
  // Waiting for bob's notice before the next write fixes the order in which the two are expected.
  await vi.waitFor(() => expect(push).toHaveBeenCalled())
  writeFileSync(join(folders.two!, 'result.txt'), '')
  // A busy machine may tell of one change twice.
  const heard = () => [...new Set(push.mock.calls.map((told) => JSON.stringify(told)))]
  await vi.waitFor(() => expect(heard()).toHaveLength(2))
  expect(heard().map((told) => JSON.parse(told) as unknown)).toEqual([
    ['sessions:filesChanged', { to: 'client', clientId: 'bob' }, 'one'],
    ['sessions:filesChanged', { to: 'client', clientId: 'ana' }, 'two'],
  ])
  await call('sessions:unwatchFiles')
  cleanupSessionFileWatchForClient('bob')
  // Ending a watch that has already ended must do no harm.
  cleanupSessionFileWatchForClient('bob')
})
