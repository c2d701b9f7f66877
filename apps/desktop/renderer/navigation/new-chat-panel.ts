import type { Store } from '@/operations/root'
import { rememberLastSession } from './auto-selection'
import { buildRouteFromNavigationState, parseRouteToNavigationState } from './navigation-state'
import type { NavigationState, SessionsNavigationState } from './navigation-types'
import {
  focusedPanelIndexAtom,
  getPanelTypeFromRoute,
  panelStackAtom,
  parseSessionIdFromRoute,
  type PanelStackEntry,
} from './panel-stack'

/** The panel with the chat that has no session yet; of several, first the focused one. */
function findNewChatPanel(store: Store): PanelStackEntry | undefined {
  const stack = store.get(panelStackAtom)
  const fromFocused = [...stack.slice(store.get(focusedPanelIndexAtom)), ...stack]
  return fromFocused.find(
    ({ route }) => getPanelTypeFromRoute(route) === 'session' && !parseSessionIdFromRoute(route),
  )
}

export const isNewChatShown = (store: Store): boolean => findNewChatPanel(store) !== undefined

/** Its first message has made a session of the new chat: that goes on in the same panel, wherever the focus is by now. */
export function showBegunSession(store: Store, sessionId: string): void {
  const shown = findNewChatPanel(store)
  if (!shown) return
  const { filter } = parseRouteToNavigationState(shown.route) as SessionsNavigationState
  const state: NavigationState = {
    navigator: 'sessions',
    filter,
    details: { type: 'session', sessionId },
  }
  rememberLastSession(store, state)
  const route = buildRouteFromNavigationState(state)
  store.set(panelStackAtom, (stack) => stack.map((entry) => (entry === shown ? { ...entry, route } : entry)))
}
