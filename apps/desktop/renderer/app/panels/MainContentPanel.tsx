/*
 * Looks up the page component for a navigation state in VIEWS and draws it inside a Panel, with a
 * spinner while it suspends. The state comes from the caller or, failing that, from the navigation
 * context. The page is keyed by the server visit, so a changed visit mounts it afresh and drops
 * its local state.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useAtomValue } from 'jotai'
import { Suspense, type ComponentType } from 'react'
import { serverVisitAtom } from '@/atoms/window-state'
import { useNavigationState } from '@/navigation/navigation-context'
import type { NavigationState } from '@/navigation/navigation-types'
import { Panel } from './Panel'
import { StoplightProvider } from '@/components/ui/stoplight'
import { VIEWS } from '@/app/shell/views'

export interface MainContentPanelProps {
  /** The panel reaches to the window's left edge. */
  isSidebarAndNavigatorHidden?: boolean
  className?: string
  /** Without it, the panel follows the focused one. */
  navStateOverride?: NavigationState | null
}

/** The page of one place in the window. */
export function MainContentPanel(props: MainContentPanelProps) {
  const { isSidebarAndNavigatorHidden = false, className, navStateOverride } = props
  const windowState = useNavigationState()
  // Null falls through just as undefined does, so a caller whose route gives no state still gets
  // the page of the window's own state.
  const state = navStateOverride ?? windowState
  const Content = VIEWS[state.navigator].Content as ComponentType<{ state: NavigationState }>
  return (
    <StoplightProvider value={isSidebarAndNavigatorHidden}>
      <Panel className={className}>
        <Suspense fallback={<Spinner className="m-auto" />}>
          <Content key={useAtomValue(serverVisitAtom)} state={state} />
        </Suspense>
      </Panel>
    </StoplightProvider>
  )
}
