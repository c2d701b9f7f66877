/*
 * Gives the components below it the window's place and the functions that change it. The place
 * itself lives in the store's atoms, which are read here and put into one context value. A second
 * context carries just the functions, so a component that only acts need not be drawn again on
 * each move. While mounted, it also listens for the global `navigate`, for deep links and for the
 * history.
 */
import { useAtomValue } from 'jotai'
import { useEffect, useMemo, useState, type ReactNode } from 'react'
import type { Root } from '@/operations/root'
import { orSayWhyNot } from '@/operations/say-why-not'
import { navigationStateAtom, rightSidebarAtom } from './current-view'
import { openDeepLink } from './deep-links'
import { goToRoute } from './go-to-route'
import { onNavigate } from './navigate'
import {
  NavigationContext,
  NavigationOperationsContext,
  type NavigationOperations,
} from './navigation-context'
import { buildRouteFromNavigationState } from './navigation-state'
import type { NavigationState } from './navigation-types'
import { historyPositionAtom, WindowHistory } from './window-history'

/** Moves the window: by its own functions, the global `navigate`, links, and the browser's history. */
export function NavigationProvider({ root, children }: { root: Root; children: ReactNode }) {
  // Made in an initializer, so that later renders keep the same object that the effect has
  // started.
  const [history] = useState(() => new WindowHistory(root))
  const operations = useMemo(() => createOperations(root), [root])
  const navigationState = useAtomValue(navigationStateAtom)
  const { current, highest } = useAtomValue(historyPositionAtom)

  useEffect(() => {
    // Each entry returns the function that undoes it.
    const undos = [
      onNavigate(
        ({ route, ...options }) => void orSayWhyNot(goToRoute(root, route, options), 'common.failed'),
      ),
      root.api.onDeepLinkNavigate((target) => openDeepLink(root, target)),
      history.start(),
    ]
    // Without this, a second run of the effect, as under `StrictMode`, would leave two listeners
    // that both answer one call.
    return () => undos.forEach((undo) => undo())
  }, [root, history])

  // With `current` 2 and `highest` 2 the window can go back but not forward; after one step back,
  // at 1, it can do both.
  const value = useMemo(
    () => ({
      ...operations,
      isReady: true,
      navigationState,
      canGoBack: current > 0,
      canGoForward: current < highest,
    }),
    [operations, navigationState, current, highest],
  )
  return (
    <NavigationOperationsContext value={operations}>
      <NavigationContext value={value}>{children}</NavigationContext>
    </NavigationOperationsContext>
  )
}

function createOperations(root: Root): NavigationOperations {
  const { store } = root
  const show = (state: NavigationState) => void goToRoute(root, buildRouteFromNavigationState(state))
  const updateRightSidebar: NavigationOperations['updateRightSidebar'] = (panel) =>
    store.set(rightSidebarAtom, panel)
  return {
    navigate: (route, options) => goToRoute(root, route, options),
    goBack: () => window.history.back(),
    goForward: () => window.history.forward(),
    updateRightSidebar,
    // Any shown panel is closed, even when another one is asked for. The given panel opens only
    // when none is shown.
    toggleRightSidebar(panel = { type: 'files' }) {
      const shown = store.get(rightSidebarAtom)
      updateRightSidebar(!shown || shown.type === 'none' ? panel : undefined)
    },
    // The filter is kept only while sources are shown, since the filter of another navigator means
    // nothing here.
    navigateToSource(sourceSlug) {
      const state = store.get(navigationStateAtom)
      const filter = state.navigator === 'sources' ? state.filter : undefined
      show({ navigator: 'sources', filter, details: sourceSlug ? { type: 'source', sourceSlug } : null })
    },
    navigateToSession(sessionId) {
      const state = store.get(navigationStateAtom)
      const filter = state.navigator === 'sessions' ? state.filter : ({ kind: 'allSessions' } as const)
      show({ navigator: 'sessions', filter, details: { type: 'session', sessionId } })
    },
  }
}
