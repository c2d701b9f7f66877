/*
 * Leads one followOtherWorkspaces through a long run under fake timers, with 'other' on the
 * window's own server and 'far' on a remote one. The steps build on each other: lists, timers,
 * gone ids and call counts carry over from one to the next, so moving a step changes what the
 * later ones expect. Most steps set what the servers answer, trigger a reading, and let 600 ms
 * pass for the 500 ms that a reading is put off.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { createStore } from 'jotai'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { addSessionAtom, removeSessionAtom } from '@/atoms/session-writes'
import { sessionMetaMapAtom, workspaceSessionsAtom } from '@/atoms/sessions'
import {
  workspaceSessionSnapshotLoadingIdsAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { dispatchPageEvent } from '@/lib/page-events'
import { showSessionNotification } from './notifications'
import { followOtherWorkspaces } from './other-workspaces'
import type { Root } from './root'

// Replaced so that the calls can be compared as they are, whatever the focus and the settings
// would make of them.
vi.mock('./notifications', () => ({ showSessionNotification: vi.fn() }))

const workspace = (id: string, more: Partial<Workspace> = {}): Workspace => ({
  ...{ id, name: id, slug: id, rootPath: `/${id}`, createdAt: 0 },
  ...more,
})
const session = (id: string, workspaceId: string, isProcessing = false) =>
  ({ id, workspaceId, isProcessing, messages: [] }) as unknown as Session

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
})
afterEach(() => void vi.useRealTimers())

test('other workspaces are listed, again while an agent works there, and once a lost server is back', async () => {
  // The first reading of 'far' is meant to fail, and the failure is logged.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const store = createStore()
  let isWorking = true
  let tellOfUnread = (_summary: { byWorkspace: Record<string, number> }) => {}
  let tellOfList = (_workspaceId: string) => {}
  const api = {
    onUnreadSummaryChanged: (callback: typeof tellOfUnread) => {
      tellOfUnread = callback
      return () => {}
    },
    onSessionsChanged: () => () => {},
    onSessionsChangedElsewhere: (callback: typeof tellOfList) => {
      tellOfList = callback
      return () => {}
    },
    getSessionsForWorkspace: vi.fn(async (id: string) => [session('s1', id, isWorking)]),
    invokeOnServer: vi.fn(async () => Promise.reject<Session[]>(new Error('away'))),
  }
  store.set(windowWorkspaceIdAtom, 'shown')
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'there' }
  store.set(workspacesAtom, [workspace('shown'), workspace('other'), workspace('far', { remoteServer })])
  const goneSessionIds = new Set<string>()
  const drafts = { takeId: vi.fn() }
  // A new chat there has the former id of one that is known by another id now.
  goneSessionIds.add('s1')
  const stop = followOtherWorkspaces({ api, store, drafts, goneSessionIds } as unknown as Root)
  const listed = (id: string) => store.get(workspaceSessionsAtom).get(id)
  // Only lists that were never read are awaited, and the workspace that is shown is not followed
  // at all.
  expect([...store.get(workspaceSessionSnapshotLoadingIdsAtom)]).toEqual(['other', 'far'])

  await vi.advanceTimersByTimeAsync(600)
  expect(api.getSessionsForWorkspace.mock.calls).toEqual([['other', { refreshExternal: false }]])
  // 's1' was in goneSessionIds before the reading began, and is listed all the same.
  expect(listed('other')?.sessionOrder).toEqual(['s1'])
  expect(listed('far')?.error).toBe('away')
  expect([...store.get(workspaceSessionSnapshotLoadingIdsAtom)]).toEqual([])

  isWorking = false
  api.invokeOnServer.mockResolvedValue([session('s2', 'there')])
  // Within this minute 'far' is tried again 2000 ms after its failure, and 'other' 4000 ms after
  // it was found busy. Both then find nothing at work and set no further timer, hence two calls
  // each since the start.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(api.getSessionsForWorkspace).toHaveBeenCalledTimes(2)
  expect(listed('other')?.sessionMetaMap.get('s1')?.isProcessing).toBe(false)
  expect(listed('far')).toMatchObject({ sessionOrder: ['s2'], error: undefined })
  expect(api.invokeOnServer).toHaveBeenCalledTimes(2)

  // Ids are unique on each server only.
  store.set(addSessionAtom, session('s2', 'shown'))
  window.dispatchEvent(new Event('focus'))
  await vi.advanceTimersByTimeAsync(600)
  // The reading of 'far' brought an 's2' too, which must not replace the window's own.
  expect(store.get(sessionMetaMapAtom).get('s2')?.workspaceId).toBe('shown')
  goneSessionIds.add('s2')
  store.set(removeSessionAtom, 's2')
  // Removing the window's own 's2' leaves the one on the other server in its list.
  expect(listed('far')?.sessionOrder).toEqual(['s2'])

  api.invokeOnServer.mockResolvedValue([session('s2', 'there'), session('copy', 'there')])
  dispatchPageEvent('lumet:sessions-sent', { workspaceId: 'far' })
  await vi.advanceTimersByTimeAsync(600)
  // 's2' stays although goneSessionIds holds it by now: that filter applies only to workspaces on
  // the window's server.
  expect(listed('far')?.sessionOrder.toSorted()).toEqual(['copy', 's2'])

  // No event of another server reaches a window that has left its workspace.
  for (const isBusy of [true, false]) {
    // The first reading stores 's2' as busy. The second finds it ended and unread, and that change
    // is what gives the single notification, under the local id 'far' and not the remote 'there'.
    api.invokeOnServer.mockResolvedValue([{ ...session('s2', 'there', isBusy), hasUnread: !isBusy }])
    window.dispatchEvent(new Event('focus'))
    await vi.advanceTimersByTimeAsync(600)
  }
  expect(vi.mocked(showSessionNotification).mock.calls).toEqual([
    [expect.anything(), expect.objectContaining({ id: 's2' }), undefined, 'far'],
  ])

  // An automation has run there, while the user stayed in this window.
  api.getSessionsForWorkspace.mockResolvedValue([session('report', 'other')])
  // No counts were known before, so 0 and 1 both differ from undefined. 'shown' is not among the
  // followed ones, which leaves 'other' to be read.
  tellOfUnread({ byWorkspace: { shown: 0, other: 1 } })
  await vi.advanceTimersByTimeAsync(600)
  expect(listed('other')?.sessionOrder).toEqual(['report'])

  api.getSessionsForWorkspace.mockResolvedValue([session('report', 'other'), session('named', 'other')])
  tellOfList('other')
  await vi.advanceTimersByTimeAsync(600)
  expect(listed('other')?.sessionOrder).toHaveLength(2)

  // What changes during a reading begins no second round beside that which follows an agent at work.
  const slowly = new Promise<Session[]>((resolve) =>
    setTimeout(resolve, 3000, [session('busy', 'other', true)]),
  )
  api.getSessionsForWorkspace.mockReturnValue(slowly)
  // The events are 550 ms apart, so each 500 ms timer has run out before the next event. Five
  // readings then wait for the one answer that comes at 3000 ms.
  for (let i = 0; i < 5; i++) {
    tellOfList('other')
    await vi.advanceTimersByTimeAsync(550)
  }
  await vi.advanceTimersByTimeAsync(1000)
  api.getSessionsForWorkspace.mockClear()
  await vi.advanceTimersByTimeAsync(20_000)
  // All five readings found a busy chat at 3000 ms, but only the first could set a timer. That one
  // chain reads at 7000, 11,000, 15,000, 19,000 and 23,000 ms, before the clock stops at 23,750.
  expect(api.getSessionsForWorkspace).toHaveBeenCalledTimes(5)
  stop()
})
