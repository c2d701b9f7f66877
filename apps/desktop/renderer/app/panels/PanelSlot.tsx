import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue, useSetAtom } from 'jotai'
import { ChevronLeft, X } from 'lucide-react'
import { memo, useEffect, useMemo, useRef, type CSSProperties, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { BrowserTabStrip } from '@/components/browser/BrowserTabStrip'
import { PanelHeaderCenterButton } from '@/components/ui/PanelHeaderCenterButton'
import { AppShellProvider, useAppShellContext } from '@/contexts/app-shell-context'
import { afterArrival } from '@/lib/focus/lost-focus'
import { isBetweenServersAtom } from '@/atoms/window-state'
import { scrollInside } from '@/lib/scroll-inside'
import { parseRouteToNavigationState } from '@/navigation/navigation-state'
import {
  closePanelAtom,
  focusedPanelIdAtom,
  focusedSessionIdAtom,
  type PanelStackEntry,
} from '@/navigation/panel-stack'
import { isCompactListShownAtom } from '@/components/ui/compact-list'
import { MainContentPanel } from './MainContentPanel'
import { PANEL_MIN_WIDTH, RADIUS_EDGE, RADIUS_INNER } from '@/components/ui/panel-layout'

export interface PanelSlotProps {
  entry: PanelStackEntry
  isOnly: boolean
  isFocusedPanel: boolean
  isSidebarAndNavigatorHidden: boolean
  isAtLeftEdge: boolean
  isAtRightEdge: boolean
  /** The last one of the row. */
  isLast: boolean
  proportion: number
  /** Stands just before the panel. */
  sash?: ReactNode
  isCompact?: boolean
}

/** Set back behind the panel that has the focus. */
const DIMMED = {
  '--background': 'var(--background-elevated)',
  '--shadow-minimal': 'var(--shadow-minimal-flat)',
  '--user-message-bubble': 'var(--user-message-bubble-dimmed)',
} as CSSProperties

const getTitleId = (panelId: string) => `panel-title-${panelId}`

/** A menu item or key that leads to another page leaves the focus nowhere: the page gets it, and its name is read out. */
function useArrivalFocus({ id, route }: PanelStackEntry, isFocusedPanel: boolean, isCompact = false) {
  const panel = useRef<HTMLDivElement>(null)
  // In a narrow window the panel itself comes and goes.
  const shown = useRef(isCompact ? '' : `${id} ${route}`)
  useEffect(() => {
    const isNew = shown.current !== `${id} ${route}`
    shown.current = `${id} ${route}`
    if (!isNew || !isFocusedPanel) return
    return afterArrival(() => panel.current?.focus({ preventScroll: true }))
  }, [id, route, isFocusedPanel])
  return panel
}

/** One content panel: the page of its route, in a frame. */
export function PanelSlot(props: PanelSlotProps) {
  const { entry, isOnly, isFocusedPanel, isAtLeftEdge, isAtRightEdge, proportion, isCompact } = props
  const focus = useSetAtom(focusedPanelIdAtom)
  const panel = useArrivalFocus(entry, isFocusedPanel, isCompact)
  const isDimmed = !isOnly && !isFocusedPanel
  const [left, right] = [isAtLeftEdge, isAtRightEdge].map((isEdge) => (isEdge ? RADIUS_EDGE : RADIUS_INNER))
  return (
    <>
      {props.sash}
      <div
        ref={panel}
        data-focus-zone="chat"
        data-panel={isFocusedPanel ? 'focused' : ''}
        // Without a role, all that it holds would be read out when it gets the focus.
        role={isFocusedPanel ? 'main' : 'group'}
        aria-labelledby={getTitleId(entry.id)}
        tabIndex={-1}
        onKeyDown={scrollInside}
        data-compact={isCompact || undefined}
        className={cn(
          'relative h-full bg-background outline-none',
          isOnly || isDimmed ? 'shadow-middle' : 'z-local shadow-panel-focused',
        )}
        style={{
          flex: `${isOnly ? 1 : proportion} 0 0px`,
          minWidth: isOnly && isCompact ? 0 : PANEL_MIN_WIDTH,
          borderRadius: `${RADIUS_INNER}px ${RADIUS_INNER}px ${right}px ${left}px`,
          ...(isDimmed && DIMMED),
        }}
        onPointerDownCapture={isFocusedPanel ? undefined : () => focus(entry.id)}
        // The Tab key leads from panel to panel, too.
        onFocusCapture={isFocusedPanel ? undefined : () => focus(entry.id)}
      >
        <PanelPage
          id={entry.id}
          route={entry.route}
          isFocusedPanel={isFocusedPanel}
          isAtEdge={props.isSidebarAndNavigatorHidden || isAtLeftEdge}
          isCompact={isCompact}
          isClosable={!isOnly}
          isLast={props.isLast}
        />
      </div>
    </>
  )
}

interface PanelPageProps {
  id: string
  route: string
  isFocusedPanel: boolean
  isAtEdge: boolean
  isCompact?: boolean
  isClosable: boolean
  isLast: boolean
}

/** Widths change without drawing it again. */
const PanelPage = memo(function PanelPage(props: PanelPageProps) {
  const { id, route, isFocusedPanel, isAtEdge, isCompact, isClosable, isLast } = props
  const { t } = useTranslation()
  const context = useAppShellContext()
  const close = useSetAtom(closePanelAtom)
  const showList = useSetAtom(isCompactListShownAtom)
  const state = useMemo(() => parseRouteToNavigationState(route), [route])
  const panelContext = useMemo(
    () => ({
      ...context,
      isFocusedPanel,
      titleId: getTitleId(id),
      rightSidebarButton: (isLast || isClosable) && (
        <>
          {isLast && <OpenPages />}
          {isClosable && (
            <PanelHeaderCenterButton icon={<X />} tooltip={t('common.close')} onClick={() => close(id)} />
          )}
        </>
      ),
      leadingAction: isCompact && (
        <PanelHeaderCenterButton icon={<ChevronLeft />} tooltip={t('common.backToList')} onClick={showList} />
      ),
    }),
    [context, isFocusedPanel, isClosable, isLast, isCompact, id, close, showList, t],
  )
  return (
    <AppShellProvider value={panelContext}>
      {/* "relative" cuts off the hidden fields behind switches, too: they would let the whole row scroll. */}
      <div
        data-cuts-off
        // Of a page's buttons, each would act on what has the same name on the next server.
        inert={useAtomValue(isBetweenServersAtom) && state?.navigator !== 'sessions'}
        className="@container/panel relative flex h-full flex-col overflow-clip rounded-[inherit]"
      >
        <MainContentPanel navStateOverride={state} isSidebarAndNavigatorHidden={isAtEdge} />
      </div>
    </AppShellProvider>
  )
})

/** At the right end of the window's top row. */
function OpenPages() {
  return <BrowserTabStrip activeSessionId={useAtomValue(focusedSessionIdAtom)} />
}
