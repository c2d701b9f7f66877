/*
 * Checks when a session counts as unread, who is told of it, and how the views of several clients
 * decide whether an answer is news. The tests call the functions on a test context and then look
 * at the managed sessions, the events pushed and the number given to the badge. The context and
 * its event sink are new for each test, so pushes are counted from zero.
 */
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import type { Message } from '@lumet/shared/sessions/message-types'
import { beforeEach, expect, test, vi } from 'vitest'
import { createTestContext, type TestContext } from '../fixtures/test-context'
import {
  clearActiveViewingSession,
  getUnreadSummary,
  markAllSessionsRead,
  markSessionRead,
  markSessionUnread,
  noteNews,
  setActiveViewingSession,
} from './read-state'

const answer: Message = { id: 'a1', role: 'assistant', content: '', timestamp: 1 }
let context: TestContext
const pushes = () => vi.mocked(context.eventSink!).mock.calls.length

const updateBadgeCount = vi.fn()

beforeEach(() => {
  context = createTestContext({
    // Looks up the variable when called, by which time it holds the finished context.
    getUnreadSummary: () => getUnreadSummary(context),
  })
  // The summary counts only workspaces in the saved config. Without this one, the badge would stay
  // at 0.
  saveConfig({ ...createEmptyConfig(), workspaces: [context.addSession('any').workspace] })
  context.hooks = { updateBadgeCount } as Partial<TestContext['hooks']> as TestContext['hooks']
})

test('reading a session is noted once, and not while it works', async () => {
  const managed = context.addSession('one', { hasUnread: true, isProcessing: true, messages: [answer] })
  await markSessionRead(context, 'one')
  expect([managed.hasUnread, pushes()]).toEqual([true, 0])
  managed.isProcessing = false
  // Looking at an unread session marks it as read, but isn't awaited, hence the wait for the push.
  setActiveViewingSession(context, 'one', 'ws')
  await vi.waitFor(() => expect(pushes()).toBe(1))
  expect(managed).toMatchObject({ hasUnread: false, lastReadMessageId: 'a1' })
  // Neither the flag nor the last answer, 'a1', has changed since, so this returns before it
  // pushes or saves anything.
  await markSessionRead(context, 'one')
  expect(pushes()).toBe(1)
  expect(updateBadgeCount).toHaveBeenLastCalledWith(0)
  await markSessionUnread(context, 'one')
  expect(managed).toMatchObject({ hasUnread: true, lastReadMessageId: undefined })
  expect(updateBadgeCount).toHaveBeenLastCalledWith(1)
  // For the other windows that list it.
  expect(context.events).toMatchObject([{ hasUnread: false }, { hasUnread: true }])
  setActiveViewingSession(context, null, 'ws')
  expect(context.viewedSessions.size).toBe(0)
})

test('an answer is no news while anybody looks at its session', () => {
  const [one, two, three] = ['one', 'two', 'three'].map((id) => context.addSession(id))
  // Cuts the client id at its first hyphen: 'ana-2' and 'ana' are two windows of one person.
  context.getWriter = (clientId) => clientId.replace(/-.*/, '')
  // A window of hers that stands behind another one by now.
  setActiveViewingSession(context, 'three', 'ws', 'ana-2')
  // Ends the view of 'ana-2', which has the same writer and workspace. So 'three' has no viewer
  // left and its news counts, while Ben's view below leaves this one alone.
  setActiveViewingSession(context, 'one', 'ws', 'ana')
  setActiveViewingSession(context, 'two', 'ws', 'ben')
  for (const session of [one!, three!]) noteNews(context, session)
  expect([one!.hasUnread, three!.hasUnread]).toEqual([undefined, true])
  // Ana goes to the settings, and Ben reads on.
  setActiveViewingSession(context, null, 'ws', 'ana')
  for (const session of [one!, two!]) noteNews(context, session)
  expect([one!.hasUnread, two!.hasUnread]).toEqual([true, undefined])
  // Ends Ben's view as well, though he never left the session himself.
  clearActiveViewingSession(context, 'ws')
  noteNews(context, two!)
  expect(two!.hasUnread).toBe(true)
})

test('all read means all that count as unread, but for those at work', async () => {
  context.addSession('plain', { hasUnread: true })
  // Gives three unread sessions, each named after the one field that sets it apart.
  for (const field of ['hidden', 'isArchived', 'isProcessing']) {
    context.addSession(field, { hasUnread: true, [field]: true })
  }
  // Its workspace was removed.
  const elsewhere = context.addSession('elsewhere', { hasUnread: true })
  elsewhere.workspace = { ...elsewhere.workspace, id: 'removed' }
  // The two are 'plain' and 'isProcessing': work keeps a session from being marked as read, not
  // from being counted.
  expect(getUnreadSummary(context)).toEqual({
    totalUnreadSessions: 2,
    byWorkspace: { ws: 2 },
    hasUnreadByWorkspace: { ws: true },
  })
  await markAllSessionsRead(context, 'ws')
  // The second call finds nothing left to mark and returns early, so there is still a single push.
  await markAllSessionsRead(context, 'ws')
  const unread = [...context.sessions.values()].filter(({ hasUnread }) => hasUnread).map(({ id }) => id)
  expect(unread).toEqual(['hidden', 'isArchived', 'isProcessing', 'elsewhere'])
  expect(pushes()).toBe(1)
})
