/*
 * Checks the order in which a metadata change reaches the engine, the disk, the clients and the
 * watcher, and what becomes of it when saving fails. The stubs for these write into one shared
 * list of steps, which the tests compare with the expected order. Nothing is really stored here.
 */
import type { ConfigWatcher } from '@lumet/shared/config/watching/config-watcher'
import { beforeEach, expect, test, vi } from 'vitest'
import { createTestContext, type TestContext } from '../fixtures/test-context'
import type { ManagedSession } from '../managed-session'
import {
  archiveSession,
  flagSession,
  renameSession,
  setSessionLabels,
  setSessionStatus,
  unarchiveSession,
} from './session-metadata'

const steps: string[] = []
let context: TestContext
let managed: ManagedSession

beforeEach(() => {
  // Emptied in place, since the stubs keep adding to this same array.
  steps.length = 0
  context = createTestContext({
    saveSession: async () => void steps.push('written'),
    syncExternalBackendTitleIfSupported: async () => void steps.push('engine'),
    getUnreadSummary: () => ({ totalUnreadSessions: 0, byWorkspace: {}, hasUnreadByWorkspace: {} }),
  })
  context.hooks = { updateBadgeCount: vi.fn() } as Partial<TestContext['hooks']> as TestContext['hooks']
  managed = context.addSession('one')
  const notifyFileChange = (path: string) => void steps.push(path)
  const watcher = { notifyFileChange } as Partial<ConfigWatcher> as ConfigWatcher
  // The watcher is looked up by root path. Under another key it would be skipped silently, and the
  // file's step would be missing.
  context.configWatchers.set(managed.workspace.rootPath, watcher)
  context.sendEvent = (event) => void steps.push(event.type)
})

const file = 'sessions/one/session.jsonl'

test.each([
  { change: () => flagSession(context, 'one'), order: ['written', 'session_flagged', file] },
  {
    change: () => setSessionStatus(context, 'one', 'done'),
    order: ['written', 'session_status_changed', file],
  },
  {
    change: () => renameSession(context, 'one', 'New'),
    order: ['engine', 'written', 'title_generated', file],
  },
  { change: async () => setSessionLabels(context, 'one', []), order: ['written', 'labels_changed', file] },
])('clients and the watcher hear of a change once it is on disk: $order', async ({ change, order }) => {
  await change()
  await vi.waitFor(() => expect(steps).toEqual(order))
})

test('an archived session has a time, and loses it again', async () => {
  await archiveSession(context, 'one')
  expect(managed).toMatchObject({ isArchived: true, archivedAt: expect.any(Number) })
  await unarchiveSession(context, 'one')
  expect(managed).toMatchObject({ isArchived: false, archivedAt: undefined })
  // An unknown session is passed over without an error or an event, so the list below ends with
  // the unarchiving.
  await flagSession(context, 'gone')
  expect(steps.filter((step) => step.startsWith('session_'))).toEqual([
    'session_archived',
    'session_unarchived',
  ])
})

test('a change that could not be stored takes no later one with it', async () => {
  const { saveSession } = context.operations
  // Stands in for the first save only. While that one is under way, a second change goes through
  // with the normal stub, and then the first is undone and fails.
  context.operations.saveSession = async (_managed, undo) => {
    context.operations.saveSession = saveSession
    await setSessionLabels(context, 'one', ['stored'])
    undo()
    throw new Error('The disk was full')
  }
  await expect(setSessionLabels(context, 'one', ['refused'])).rejects.toThrow('full')
  // The undo compares by identity: the labels are no longer the ['refused'] array it had set, so
  // it leaves them. Restoring without that check would have lost 'stored'.
  expect(managed.labels).toEqual(['stored'])
})
