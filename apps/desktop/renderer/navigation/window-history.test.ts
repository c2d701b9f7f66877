/*
 * Runs `WindowHistory` against a small imitation of the browser's window and a jotai store, and
 * compares the panels shown with the entries of the history. `open` builds both anew, starts the
 * history and only then fills in the workspaces, so the first panels are there before their
 * workspace has a name. The tests then set atoms or step through the history, and let the fake
 * timers run out wherever a switch of workspace or a delayed write has to settle.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { createStore } from 'jotai'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { sessionsLoadedAtom, windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { noteRenamedSession } from '@/lib/sessions/renamed-sessions'
import type { Root } from '@/operations/root'
import { handleSelectWorkspace } from '@/operations/switch-workspace'
import type { ViewRoute } from './compound-route'
import { goToRoute } from './go-to-route'
import {
  panelStackAtom,
  pushPanelAtom,
  replacePanelRoutesAtom,
  updateFocusedPanelRouteAtom,
} from './panel-stack'
import { historyPositionAtom, WindowHistory } from './window-history'

const A = 'allSessions/session/a'
const B = 'allSessions/session/b'

/** As much of a browser's window as a history needs. */
function playWindow(search: string) {
  const entries: { search: string; state: unknown }[] = [{ search, state: null }]
  let current = 0
  const listeners = new Set<(event: unknown) => void>()
  const stored = new Map<string, string>()
  // Without a url the entry keeps its address, as in a browser. `#restore` relies on this when it
  // only gives the first entry its number.
  const write = (state: unknown, url?: string) => ({ state, search: url ?? entries[current]!.search })
  return {
    entries,
    location: {
      get search() {
        return entries[current]!.search
      },
    },
    history: {
      get state() {
        return entries[current]!.state
      },
      replaceState: (state: unknown, _: string, url?: string) => (entries[current] = write(state, url)),
      // A push drops the entries after the current one and becomes current itself: with three
      // entries and `current` at 0, two are left.
      pushState: (state: unknown, _: string, url: string) =>
        entries.splice(++current, Infinity, { state, search: url }),
      // The listeners run before `go` returns, whereas a browser tells of such a step later. The
      // tests that look at the panels right after `go` depend on this. The entry itself can serve
      // as the event, since `WindowHistory` reads only its `state`.
      go(steps: number) {
        current += steps
        listeners.forEach((listener) => listener(entries[current]))
      },
    },
    localStorage: {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: (key: string, text: string) => stored.set(key, text),
    },
    addEventListener: (name: string, listener: (event: unknown) => void) =>
      name === 'popstate' && listeners.add(listener),
    removeEventListener: (_: string, listener: (event: unknown) => void) => listeners.delete(listener),
    dispatchEvent: vi.fn(),
  }
}

let store: ReturnType<typeof createStore>
let root: Root
let page: ReturnType<typeof playWindow>
let stop: () => void
const shown = () => store.get(panelStackAtom).map(({ route }) => route)

function open(search: string) {
  page = playWindow(search)
  vi.stubGlobal('window', page)
  vi.stubGlobal('localStorage', page.localStorage)
  store = createStore()
  // Has to come before `start`, because `#restore` gives up while the window has no workspace id.
  store.set(windowWorkspaceIdAtom, 'one')
  const workspaceSwitch = { count: 0, last: Promise.resolve() }
  const api = {
    getGlobalPermissionMode: () => Promise.resolve('ask'),
    switchWorkspace: vi.fn(),
    getSessionsForWorkspace: async () => [],
  }
  root = {
    store,
    api,
    workspaceSwitch,
    goneSessionIds: new Set(),
    listRequest: 0,
    leftQuestions: new Map(),
    drafts: { flush: async () => {}, takeAlong: () => {} },
  } as unknown as Root
  // The slugs are still unknown here. When they arrive below, the address is replaced, so naming
  // the workspace adds no entry.
  stop = new WindowHistory(root).start()
  store.set(
    workspacesAtom,
    ['one', 'two'].map((id) => ({ id, slug: id }) as Workspace),
  )
}

beforeEach(() => {
  vi.useFakeTimers()
})

afterEach(() => {
  // Goes first: it calls `window.removeEventListener`, so the imitated window must still be in
  // place.
  stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('each change of place is a step, and what happens to a place is none', async () => {
  open(`?route=${A}`)
  await vi.runAllTimersAsync()
  expect([shown(), page.entries.length]).toEqual([[A], 1])
  store.set(updateFocusedPanelRouteAtom, B)
  // The second B gives the same history key and so no entry. With the first entry, B and the
  // settings panel that makes three.
  store.set(updateFocusedPanelRouteAtom, B)
  store.set(pushPanelAtom, { route: 'settings/ai' })
  expect(page.entries.length).toBe(3)
  // The first entry carries seq 0, while `highest` stays at 2. `#step` gets this far without
  // awaiting anything, so no timers have to run.
  page.history.go(-2)
  expect([shown(), store.get(historyPositionAtom)]).toEqual([[A], { current: 0, highest: 2 }])

  // The panel shows 'a', which now counts as gone, so B takes over the entry instead of adding
  // one. The two entries ahead of it stay, hence still three.
  root.goneSessionIds.add('a')
  store.set(replacePanelRoutesAtom, () => B)
  expect([shown(), page.entries.length]).toEqual([[B], 3])
})

test('every workspace keeps its own panels, also over steps of the history', async () => {
  open(`?route=${A}`)
  await vi.runAllTimersAsync()
  // The history follows a workspace in a microtask, which gets its turn while the timers are run.
  const goTo = async (id: string) => {
    store.set(windowWorkspaceIdAtom, id)
    await vi.runAllTimersAsync()
  }
  await goTo('two')
  // Nothing is stored for 'two' yet, so its address is built from the default navigation state.
  expect([shown(), page.location.search]).toEqual([['allSessions'], '?ws=two&route=allSessions'])
  store.set(updateFocusedPanelRouteAtom, 'dataSources')
  await goTo('one')
  // The four entries are the start, the switch to 'two', its data sources and the switch back. A
  // comes from the address that was stored under 'one'.
  expect([shown(), page.entries.length]).toEqual([[A], 4])

  // The entry before names 'two' in its address. The workspace is switched to match it, and
  // because the switch comes from a step, nothing is pushed.
  page.history.go(-1)
  await vi.runAllTimersAsync()
  expect([store.get(windowWorkspaceIdAtom), shown(), page.entries.length]).toEqual([
    'two',
    ['dataSources'],
    4,
  ])
})

test('a new chat is a place like others, for Back and for a reload', async () => {
  open('?route=allSessions')
  // A chat is there that could be selected, yet an address that names none has to go on showing
  // none.
  store.set(sessionMetaMapAtom, new Map([['a', { id: 'a', workspaceId: 'one', workspaceRootPath: '' }]]))
  await vi.runAllTimersAsync()
  expect(shown()).toEqual(['allSessions'])
  store.set(updateFocusedPanelRouteAtom, A)
  page.history.go(-1)
  expect([shown(), page.entries.length]).toEqual([['allSessions'], 2])
})

test('while the window is on its way to another workspace, the latest click counts', async () => {
  open(`?route=${A}`)
  const metas = Object.entries({ a: 'one', c: 'two' }).map(
    ([id, workspaceId]) => [id, { id, workspaceId, workspaceRootPath: '' }] as const,
  )
  store.set(sessionMetaMapAtom, new Map(metas))
  await vi.runAllTimersAsync()
  // Neither call is awaited, so the second one meets the window while the first is still under
  // way. B belongs to the overtaken click and must not be what is shown in the end.
  const clickOnTheWay = async (route: ViewRoute) => {
    void handleSelectWorkspace(root, 'two', false, { route: B })
    void goToRoute(root, route)
    await vi.runAllTimersAsync()
    return [store.get(windowWorkspaceIdAtom), shown()]
  }
  expect(await clickOnTheWay(A)).toEqual(['one', [A]])
  // As on a notification: what the workspace showed that is left stays its own.
  expect(await clickOnTheWay('allSessions/session/c')).toEqual(['two', ['allSessions/session/c']])
  // Still A: neither B nor the chat of 'two' was stored as what 'one' showed.
  await handleSelectWorkspace(root, 'one')
  await vi.runAllTimersAsync()
  expect(shown()).toEqual([A])
  expect(await clickOnTheWay('settings/ai')).toEqual(['two', ['settings/ai']])

  store.set(updateFocusedPanelRouteAtom, 'dataSources')
  void handleSelectWorkspace(root, 'one')
  // This step stays within 'two', which is still the workspace shown. `#step` therefore reads the
  // address at once and then selects 'two' again, which calls off the switch to 'one'.
  page.history.go(-1)
  await vi.runAllTimersAsync()
  expect([store.get(windowWorkspaceIdAtom), shown()]).toEqual(['two', ['settings/ai']])
})

test('a notification of a chat’s first answer opens the chat also under the id that it took since', async () => {
  open('?route=allSessions')
  await vi.runAllTimersAsync()
  const metas = ['a', 'b'].map((id) => [id, { id, workspaceId: 'one', workspaceRootPath: '' }] as const)
  store.set(sessionMetaMapAtom, new Map(metas))
  store.set(sessionsLoadedAtom, true)
  // No chat is listed under 'first', so only this note connects it with 'b'.
  noteRenamedSession('first', 'b')
  await goToRoute(root, 'allSessions/session/first')
  expect(shown()).toEqual([B])
})
