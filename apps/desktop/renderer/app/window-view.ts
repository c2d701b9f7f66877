/*
 * Lets operations read and steer what the window shows without handling routes themselves: reads
 * take the store's state at the time of the call, moves go through navigation.
 */
import { navigationStateAtom } from '@/navigation/current-view'
import { navigate, routes } from '@/navigation/navigate'
import { buildRouteFromNavigationState, parseRouteToNavigationState } from '@/navigation/navigation-state'
import { focusedSessionIdAtom, replacePanelRoutesAtom } from '@/navigation/panel-stack'
import type { Store, WindowView } from '@/operations/root'

export function createWindowView(store: Store): WindowView {
  return {
    getSelectedSessionId: () => store.get(focusedSessionIdAtom),
    isAtChats: () => store.get(navigationStateAtom).navigator === 'sessions',
    replaceSession: (sessionId, newId) =>
      store.set(replacePanelRoutesAtom, (route) => {
        const state = parseRouteToNavigationState(route)
        // A route that does not show this session comes back as it was, so other panels stay put.
        if (state?.navigator !== 'sessions' || state.details?.sessionId !== sessionId) return route
        // Without a new id the panel keeps its list and shows no session.
        const details = newId ? { type: 'session' as const, sessionId: newId } : null
        return buildRouteFromNavigationState({ ...state, details })
      }),
    showSession: (sessionId) => navigate(routes.view.allSessions(sessionId)),
    showNewChat: (params) => navigate(routes.action.newSession(params)),
  }
}
