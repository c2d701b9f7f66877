import { atom } from 'jotai'
import { DEFAULT_NAVIGATION_STATE, parseRouteToNavigationState } from './navigation-state'
import type { NavigationState, RightSidebarPanel } from './navigation-types'
import { focusedPanelRouteAtom } from './panel-stack'

export const rightSidebarAtom = atom<RightSidebarPanel | undefined>(undefined)

/** What the focused panel shows. */
export const navigationStateAtom = atom((get): NavigationState => {
  const route = get(focusedPanelRouteAtom)
  const state = (route && parseRouteToNavigationState(route)) ?? DEFAULT_NAVIGATION_STATE
  const rightSidebar = get(rightSidebarAtom)
  return rightSidebar ? { ...state, rightSidebar } : state
})
