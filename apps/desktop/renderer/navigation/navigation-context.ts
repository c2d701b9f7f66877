import { createContext, use } from 'react'
import type { NavigateOptions, Route } from './navigate'
import type { NavigationState, RightSidebarPanel } from './navigation-types'

export interface NavigationOperations {
  /** Settles once an action is done. The global `navigate` does the same, without waiting. */
  navigate: (route: Route, options?: NavigateOptions) => Promise<void>
  goBack: () => void
  goForward: () => void
  updateRightSidebar: (panel?: RightSidebarPanel) => void
  toggleRightSidebar: (panel?: RightSidebarPanel) => void
  /** Both keep the filter of the list that is shown. */
  navigateToSource: (sourceSlug?: string) => void
  navigateToSession: (sessionId: string) => void
}

export interface NavigationContextType extends NavigationOperations {
  isReady: boolean
  navigationState: NavigationState
  canGoBack: boolean
  canGoForward: boolean
}

export const NavigationContext = createContext<NavigationContextType | null>(null)
export const NavigationOperationsContext = createContext<NavigationOperations | null>(null)

export function useNavigation(): NavigationContextType {
  const navigation = use(NavigationContext)
  if (!navigation) throw new Error('useNavigation must be used within NavigationProvider')
  return navigation
}

/** For those that only move the window: its moves don't draw them again. */
export function useNavigationOperations(): NavigationOperations {
  const operations = use(NavigationOperationsContext)
  if (!operations) throw new Error('useNavigationOperations must be used within NavigationProvider')
  return operations
}

/** What the focused panel shows. */
export function useNavigationState(): NavigationState {
  return useNavigation().navigationState
}
