import { createContext, use } from 'react'
import type { NavigateOptions, Route } from './navigate'
import type { NavigationState, RightSidebarPanel } from './navigation-types'

export interface NavigationContextType {
  /** Settles once an action is done. The global `navigate` does the same, without waiting. */
  navigate: (route: Route, options?: NavigateOptions) => Promise<void>
  isReady: boolean
  navigationState: NavigationState
  canGoBack: boolean
  canGoForward: boolean
  goBack: () => void
  goForward: () => void
  updateRightSidebar: (panel?: RightSidebarPanel) => void
  toggleRightSidebar: (panel?: RightSidebarPanel) => void
  /** Both keep the filter of the list that is shown. */
  navigateToSource: (sourceSlug?: string) => void
  navigateToSession: (sessionId: string) => void
}

export const NavigationContext = createContext<NavigationContextType | null>(null)

export function useNavigation(): NavigationContextType {
  const navigation = use(NavigationContext)
  if (!navigation) throw new Error('useNavigation must be used within NavigationProvider')
  return navigation
}

/** What the focused panel shows. */
export function useNavigationState(): NavigationState {
  return useNavigation().navigationState
}
