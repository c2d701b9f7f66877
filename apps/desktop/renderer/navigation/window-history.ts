import { atom } from 'jotai'
import { windowWorkspaceAtom, windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import * as storage from '@/lib/storage/local-storage'
import type { Root } from '@/operations/root'
import { consumePendingWorkspaceSwitchRoute, handleSelectWorkspace } from '@/operations/switch-workspace'
import {
  buildSemanticHistoryKey,
  readAddress,
  replacePlace,
  applyFocusedRouteToSearchParams,
  writeAddress,
  type ShownPanels,
} from './address'
import { resolveAutoSelection } from './auto-selection'
import { rightSidebarAtom } from './current-view'
import { navigate, routes } from './navigate'
import {
  buildRightSidebarParam,
  buildRouteFromNavigationState,
  DEFAULT_NAVIGATION_STATE,
  parseRightSidebarParam,
} from './navigation-state'
import {
  focusedPanelIndexAtom,
  panelStackAtom,
  parseSessionIdFromRoute,
  reconcilePanelStackAtom,
} from './panel-stack'

const shownPanelsAtom = atom((get): ShownPanels => {
  const panels = get(panelStackAtom)
  const workspaceSlug = get(windowWorkspaceAtom)?.slug
  const sidebar = buildRightSidebarParam(get(rightSidebarAtom))
  return { panels, focusedIndex: get(focusedPanelIndexAtom), sidebar, workspaceSlug }
})

/** Where the window stands among the steps of its history. */
export const historyPositionAtom = atom({ current: 0, highest: 0 })

/**
 * Keeps what the window shows in the page's address, each change of place as a step of the browser's history, and
 * brings it back after a step, a reload or a switch of the workspace.
 */
export class WindowHistory {
  #isRestored = false
  /** What the panels show comes from the address: it is no new step. */
  #isReading = false
  #lastKey = ''
  #sessionIds: string[] = []
  #nextSeq = 1
  /** Whose panels are shown. */
  #slug: string | undefined
  #laterWrite: ReturnType<typeof setTimeout> | undefined
  /** Where a step of the history leads, while its workspace is on the way. */
  #steppingTo: string | null = null

  constructor(private readonly root: Root) {}

  /** Gives back its undo. */
  start(): () => void {
    const { store } = this.root
    const onStep = ({ state }: PopStateEvent) => void this.#step((state as { seq?: number } | null)?.seq ?? 0)
    window.addEventListener('popstate', onStep)
    const undos = [
      store.sub(shownPanelsAtom, () => this.#syncUrl()),
      store.sub(windowWorkspaceAtom, () => queueMicrotask(() => this.#followWorkspace())),
      () => window.removeEventListener('popstate', onStep),
    ]
    this.#restore()
    return () => undos.forEach((undo) => undo())
  }

  /** Once, for what the window shows first. */
  #restore(): void {
    const { store } = this.root
    if (this.#isRestored || !store.get(windowWorkspaceIdAtom)) return
    const { search } = window.location
    const isFresh = !/[?&](route|panels)=/.test(search)
    this.#isRestored = true
    this.#slug = store.get(windowWorkspaceAtom)?.slug
    window.history.replaceState({ seq: 0 }, '')
    if (store.get(panelStackAtom).length > 0) return
    this.#reconcileFromUrlParams()
    if (isFresh) {
      this.#isReading = true
      navigate(routes.action.newSession())
      this.#isReading = false
    }
  }

  #syncUrl(): void {
    const { store } = this.root
    const shown = store.get(shownPanelsAtom)
    if (shown.panels.length === 0) return
    const key = buildSemanticHistoryKey(shown)
    // The workspace's name comes later than its first panels.
    const isNewName = this.#lastKey === buildSemanticHistoryKey({ ...shown, workspaceSlug: undefined })
    const isSame = key === this.#lastKey
    // Nobody wants to go back to a session that is gone.
    const wasGone = this.#sessionIds.some((id) => this.root.goneSessionIds.has(id))
    this.#lastKey = key
    this.#sessionIds = shown.panels.flatMap(({ route }) => parseSessionIdFromRoute(route) ?? [])
    // Another workspace's panels are still to come.
    if (this.#slug && shown.workspaceSlug !== this.#slug) return
    clearTimeout(this.#laterWrite)
    if (isSame) {
      // Widths change with every move of the pointer.
      this.#laterWrite = setTimeout(() => this.#replace(), 200)
    } else if (this.#isRestored && !this.#isReading && !isNewName && !wasGone) {
      this.#push(writeAddress(window.location.search, shown))
      this.#remember()
    } else {
      this.#replace()
    }
  }

  #replace(): void {
    const query = writeAddress(window.location.search, this.root.store.get(shownPanelsAtom))
    window.history.replaceState(window.history.state, '', query)
    this.#remember()
  }

  #remember(): void {
    if (this.#slug) storage.set(storage.KEYS.workspaceUrl, window.location.search, this.#slug)
  }

  #push(query: string): void {
    const seq = this.#nextSeq++
    window.history.pushState({ seq }, '', query)
    this.root.store.set(historyPositionAtom, { current: seq, highest: seq })
  }

  /** Shows what the address says. */
  #reconcileFromUrlParams(): void {
    const { store } = this.root
    const { search } = window.location
    const { panels, focusedIndex } = readAddress(search)
    this.#isReading = true
    store.set(rightSidebarAtom, parseRightSidebarParam(new URLSearchParams(search).get('sidebar')))
    store.set(reconcilePanelStackAtom, panels, focusedIndex)
    this.#isReading = false
  }

  async #step(seq: number): Promise<void> {
    const { store } = this.root
    store.set(historyPositionAtom, ({ highest }) => ({ current: seq, highest }))
    const slug = new URLSearchParams(window.location.search).get('ws')
    if (!slug || slug === this.#slug) {
      if (this.#isRestored) this.#reconcileFromUrlParams()
      const shownId = store.get(windowWorkspaceIdAtom)
      // The window was on its way elsewhere.
      if (shownId && this.root.workspaceSwitch.target) await handleSelectWorkspace(this.root, shownId)
      return
    }
    const workspace = store.get(workspacesAtom).find((workspace) => workspace.slug === slug)
    this.#steppingTo = slug
    if (workspace) await handleSelectWorkspace(this.root, workspace.id)
    // The workspace is out of reach: the address says again what is shown.
    if (this.#steppingTo === slug && this.#slug !== slug) {
      this.#steppingTo = null
      this.#replace()
    }
  }

  /** Each workspace has its own panels. */
  #followWorkspace(): void {
    const { store } = this.root
    const workspace = store.get(windowWorkspaceAtom)
    if (!workspace || !this.#isRestored || workspace.slug === this.#slug) return
    const isFirst = this.#slug === undefined
    this.#slug = workspace.slug
    if (isFirst) return this.#replace()
    const isStep = this.#steppingTo === workspace.slug
    this.#steppingTo = null
    if (!isStep) this.#push(this.#findAddress(workspace.id, workspace.slug))
    this.#reconcileFromUrlParams()
    this.#replace()
  }

  #findAddress(workspaceId: string, slug: string): string {
    const stored = storage.get<unknown>(storage.KEYS.workspaceUrl, '', slug)
    const lastChat = resolveAutoSelection(this.root.store, DEFAULT_NAVIGATION_STATE)
    const first = `?${new URLSearchParams({ ws: slug, route: buildRouteFromNavigationState(lastChat) })}`
    const query = replacePlace(window.location.search, typeof stored === 'string' && stored ? stored : first)
    const route = consumePendingWorkspaceSwitchRoute(this.root, workspaceId)
    return route ? applyFocusedRouteToSearchParams(query, route) : query
  }
}
