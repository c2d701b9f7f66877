import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { sessionSelection } from '@/atoms/entity-selection'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { isMultiSelectActive } from '@/lib/multi-select'
import type { Root } from '@/operations/root'
import { handleSelectWorkspace } from '@/operations/switch-workspace'
import { runActionRoute } from './action-routes'
import { isOfWindow, rememberLastSession, resolveAutoSelection } from './auto-selection'
import type { NavigateOptions, Route } from './navigate'
import { buildRouteFromNavigationState, parseRouteToNavigationState } from './navigation-state'
import type { NavigationState } from './navigation-types'
import {
  focusedPanelRouteAtom,
  parseSessionIdFromRoute,
  pushPanelAtom,
  updateFocusedPanelRouteAtom,
} from './panel-stack'
import { parseRoute } from './parse-route'
import { clearSessionSelectionAtom } from './session-list'
import { chooseSettingsSubpage } from './settings-memory'
import type { ViewRoute } from './compound-route'

/** Does what a route says. Settles once that is done. */
export async function goToRoute(root: Root, route: Route, options: NavigateOptions = {}): Promise<void> {
  const { store } = root
  const { newPanel } = options
  const parsed = parseRoute(route)
  if (!parsed) return console.warn('[Navigation] Invalid route:', route)
  const show = (view: ViewRoute) => {
    if (newPanel) store.set(pushPanelAtom, { route: view })
    else store.set(updateFocusedPanelRouteAtom, view)
    // Several that are selected would hide the very chat that is asked for.
    const isHidden = isMultiSelectActive(store.get(sessionSelection.stateAtom))
    if (isHidden && parseSessionIdFromRoute(route)) store.set(clearSessionSelectionAtom)
  }

  if (parsed.type === 'action') {
    const place = store.get(focusedPanelRouteAtom)
    return runActionRoute(root, parsed, (view) => {
      // The user went elsewhere while a session was made.
      if (store.get(focusedPanelRouteAtom) !== place) return
      outrunSwitch(root, view)
      show(view)
    })
  }
  // A new panel shows just what it was opened for.
  if (newPanel) return show(route as ViewRoute)
  const state = parseRouteToNavigationState(route)
  if (!state) return
  if (outrunSwitch(root, route as ViewRoute) === 'later') return
  const shown = resolveAutoSelection(store, applySwitches(route, state), options)
  rememberLastSession(store, shown)
  show(buildRouteFromNavigationState(shown))
}

/**
 * While the window is on its way to another workspace, the latest click counts: it says what shows there, or ends the way.
 * A chat of that workspace shows there only, as on a notification: here it would stay in place of the one that is shown.
 */
function outrunSwitch(root: Root, route: ViewRoute): 'later' | undefined {
  const { store, workspaceSwitch } = root
  const [shown, target] = [store.get(windowWorkspaceIdAtom), workspaceSwitch.target]
  if (!shown || !target) return undefined
  const sessionId = parseSessionIdFromRoute(route)
  // The page also knows the chats of workspaces that it has shown before.
  const meta = store.get(sessionMetaMapAtom).get(sessionId ?? '')
  const isOfShown = meta !== undefined && isOfWindow(store, meta)
  void handleSelectWorkspace(root, isOfShown ? shown : target, false, isOfShown ? {} : { route })
  return sessionId && !isOfShown ? 'later' : undefined
}

function applySwitches(route: Route, state: NavigationState): NavigationState {
  if (state.navigator === 'settings') {
    return { ...state, subpage: chooseSettingsSubpage(route, state.subpage) }
  }
  const isHidden =
    state.navigator === 'sessions' && state.filter.kind === 'label' && !FEATURE_FLAGS.sessionLabelsUi
  return isHidden ? { ...state, filter: { kind: 'allSessions' } } : state
}
