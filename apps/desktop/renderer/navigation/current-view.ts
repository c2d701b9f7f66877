import { atom } from 'jotai'
import { selectAtom } from 'jotai/utils'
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

type ListOf<State> = State extends { filter?: infer Filter }
  ? { navigator: State['navigator' & keyof State]; filter: Filter }
  : { navigator: State['navigator' & keyof State]; filter?: undefined }
export type ShownList = ListOf<NavigationState>

/** The list that the window shows. What is opened in it leaves it the same, and whoever reads it is not drawn again. */
export const shownListAtom = selectAtom(
  navigationStateAtom,
  (state) =>
    ({ navigator: state.navigator, filter: 'filter' in state ? state.filter : undefined }) as ShownList,
  (a, b) => JSON.stringify(a) === JSON.stringify(b),
)
