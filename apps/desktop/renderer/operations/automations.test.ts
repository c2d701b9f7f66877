/*
 * Checks the list that `followAutomations` keeps and the deleting of several automations, with a
 * server made of mocks. The mocked `on…` methods hand their callbacks to variables, through which
 * a test plays the server's events. `file` is what the server's next answers contain, so a test
 * changes it before it triggers a load.
 */
import { createStore } from 'jotai'
import { toast } from 'sonner'
import { beforeEach, expect, test, vi } from 'vitest'
import { automationsAtom, automationsErrorAtom } from '@/atoms/automations'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { createAutomationActions, followAutomations } from './automations'
import type { Root } from './root'

const matcher = (id: string) => ({ id, name: id, actions: [{ type: 'prompt', prompt: 'Go' }] })
let file: unknown
let pushChange: (workspaceId: string) => void
let pushRun: typeof pushChange
let tellReconnected: (isStale: boolean) => void
const api = {
  getAutomations: vi.fn(async () => file),
  getAutomationLastExecuted: vi.fn(async () => ({ b: 7 })),
  onReconnected: (callback: typeof tellReconnected) => {
    tellReconnected = callback
    return () => {}
  },
  onAutomationsChanged: (callback: typeof pushChange) => {
    pushChange = callback
    return () => {}
  },
  onAutomationRan: (callback: typeof pushRun) => {
    pushRun = callback
    return () => {}
  },
  deleteAutomation: vi.fn(async (_workspace: string, _event: string, _index: number, _id?: string) => {}),
}
const store = createStore()
const root = { api, store } as unknown as Root
const names = () => store.get(automationsAtom).map(({ name }) => name)

// Vitest calls a function that `beforeEach` returns as cleanup after the test, so each test ends
// its own subscriptions to the shared store.
beforeEach(async () => {
  vi.clearAllMocks()
  file = { automations: { Stop: [matcher('a'), matcher('b')], Setup: [{ ...matcher('c'), id: undefined }] } }
  store.set(windowWorkspaceIdAtom, 'w')
  const stop = followAutomations(root)
  await vi.waitFor(() => expect(names()).toEqual(['a', 'b', 'c']))
  return stop
})

test('a file that can’t be read leaves the list, and says so; another workspace’s list is never shown', async () => {
  expect(store.get(automationsAtom)[1]!.lastExecutedAt).toBe(7)
  api.getAutomationLastExecuted.mockResolvedValueOnce({ b: 9 })
  pushRun('w')
  await vi.waitFor(() => expect(store.get(automationsAtom)[1]!.lastExecutedAt).toBe(9))
  // Fails a single load. The one after the reconnection gets `file` again and clears the error.
  api.getAutomations.mockRejectedValueOnce(new Error('Unexpected token'))
  pushChange('w')
  await vi.waitFor(() => expect(store.get(automationsErrorAtom)).toBe('Unexpected token'))
  expect(names()).toEqual(['a', 'b', 'c'])
  // The line was cut, if only for a moment.
  tellReconnected(false)
  await vi.waitFor(() => expect(store.get(automationsErrorAtom)).toBeNull())
  // Holds back one answer until the window has moved on to 'v', whose own load has a higher
  // request number. The late list then has to be dropped.
  let answer = (_content: unknown) => {}
  api.getAutomations.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  pushChange('w')
  file = null
  store.set(windowWorkspaceIdAtom, 'v')
  answer({ automations: { Stop: [matcher('late')] } })
  // A timer fires only after the waiting promise callbacks have run, so a late list would have
  // reached the store by now.
  await new Promise((resolve) => setTimeout(resolve))
  expect(names()).toEqual([])
  expect(store.get(automationsErrorAtom)).toBeNull()
})

test('several are deleted from the last to the first, and only those that are gone count', async () => {
  const [success, error] = [vi.spyOn(toast, 'success'), vi.spyOn(toast, 'error')]
  // Hits the first call, which is the one for 'b' because of its higher index. The other two still
  // go through, so there is one toast of each kind.
  api.deleteAutomation.mockRejectedValueOnce(new Error('Locked'))
  // 'Setup-2' names the entry without an id, whose index within its event is 0. 'gone' is in no
  // list and leads to no call.
  await createAutomationActions(root).delete(['a', 'b', 'Setup-2', 'gone'])
  expect(api.deleteAutomation.mock.calls).toEqual([
    ['w', 'Stop', 1, 'b'],
    ['w', 'Stop', 0, 'a'],
    ['w', 'Setup', 0, undefined],
  ])
  expect(success).toHaveBeenCalledOnce()
  expect(error).toHaveBeenCalledOnce()
})
