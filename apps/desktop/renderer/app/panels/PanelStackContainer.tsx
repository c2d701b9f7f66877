/*
 * Lays out the window's row: a RowSlot each for the sidebar and the list, then a strip that
 * scrolls sideways and holds a PanelSlot for each entry to be shown. Widths come in as props,
 * while the stack, its focused index and the compact list flag are read from atoms. The hooks
 * below the component move the focus to the list when it replaces the panels, hold back
 * transitions while the view changes, and scroll the focused panel into view. A compact window
 * shows either the list or the focused panel.
 */
import { useAtomValue } from 'jotai'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useFocusOperations } from '@/actions/focus-zones'
import { afterArrival } from '@/lib/focus/lost-focus'
import { focusedPanelIndexAtom, panelArrivalsAtom, panelStackAtom } from '@/navigation/panel-stack'
import { isCompactListShownAtom } from '@/components/ui/compact-list'
import {
  PANEL_EDGE_INSET,
  PANEL_GAP,
  PANEL_TRANSITION,
  RADIUS_EDGE,
  RADIUS_INNER,
} from '@/components/ui/panel-layout'
import { PanelResizeSash } from './PanelResizeSash'
import { PanelSlot } from './PanelSlot'
import { RowSlot } from './RowSlot'
import { SlotSash } from './SlotSash'

export interface PanelStackContainerProps {
  sidebarSlot: ReactNode
  /** In pixels; 0 hides it. */
  sidebarWidth: number
  onResizeSidebar: (width: number) => void
  navigatorSlot: ReactNode
  /**
   * In pixels; 0 hides it. In a compact window it only matters whether it is above 0, since the
   * list then fills the row.
   */
  navigatorWidth: number
  onResizeNavigator: (width: number) => void
  isSidebarAndNavigatorHidden: boolean
  /** Columns slide when they are opened and closed, and not with another view. */
  view: string
  isRightSidebarVisible?: boolean
  /** Shows either the list or one panel. */
  isCompact?: boolean
}

/** The window's row: sidebar, list and content panels. The panels scroll sideways when they don't fit. */
export function PanelStackContainer(props: PanelStackContainerProps) {
  const { sidebarWidth, navigatorWidth, isRightSidebarVisible, isCompact = false } = props
  const { t } = useTranslation()
  const stack = useAtomValue(panelStackAtom)
  const focusedIndex = useAtomValue(focusedPanelIndexAtom)
  const isListShown = useAtomValue(isCompactListShownAtom)
  const scrollRef = useScrollToArrivals(isCompact)
  const [isResizing, setResizing] = useState(false)

  const isSidebarShown = sidebarWidth > 0
  // The flag alone is not enough: a view without a list has a navigator width of 0, and a compact
  // window then has to show the panel or it would stay blank.
  const isOnlyList = isCompact && isListShown && navigatorWidth > 0
  // Undefined switches the hook off. While the list is what there is to see, a change of view
  // moves the focus to it again.
  useArrivalAtList(isOnlyList || stack.length === 0 ? props.view : undefined)
  const isNavigatorShown = isCompact ? isOnlyList : navigatorWidth > 0
  // Slicing keeps this an array of at most one entry, and an empty stack gives an empty one, so
  // the hint below appears without a case of its own.
  const panels = isOnlyList ? [] : isCompact ? stack.slice(focusedIndex, focusedIndex + 1) : stack
  const focused = stack[focusedIndex]
  // During a drag a transition would make the column trail behind the pointer, so resizing counts
  // as still, too.
  const isStill = useIsNewView(props.view) || isResizing || isCompact
  const bottomLeft = isSidebarShown ? RADIUS_INNER : RADIUS_EDGE

  return (
    <div
      className="flex min-w-0 flex-1"
      style={{
        gap: PANEL_GAP,
        padding: PANEL_EDGE_INSET,
        paddingLeft: isSidebarShown ? 0 : PANEL_EDGE_INSET,
        transition: isStill ? undefined : `padding-left ${PANEL_TRANSITION}`,
      }}
    >
      <RowSlot
        width={sidebarWidth}
        isStill={isStill}
        sash={<SlotSash onResize={props.onResizeSidebar} onActive={setResizing} />}
      >
        {props.sidebarSlot}
      </RowSlot>
      <RowSlot
        width={isNavigatorShown ? navigatorWidth : 0}
        isStill={isStill}
        isFilling={isCompact}
        className="bg-navigator shadow-middle"
        borderRadius={`${RADIUS_INNER}px ${RADIUS_INNER}px ${RADIUS_INNER}px ${bottomLeft}px`}
        sash={!isCompact && <SlotSash onResize={props.onResizeNavigator} onActive={setResizing} />}
      >
        {props.navigatorSlot}
      </RowSlot>
      {!isOnlyList && (
        <div
          ref={scrollRef}
          className="panel-scroll min-w-0 flex-1 overflow-y-hidden"
          // Room for the shadows, which it would cut off.
          style={{
            margin: -PANEL_EDGE_INSET,
            padding: PANEL_EDGE_INSET,
            scrollPadding: PANEL_EDGE_INSET,
          }}
        >
          <div className="flex h-full min-w-full" style={{ gap: PANEL_GAP }}>
            {panels.map((entry, i) => (
              <PanelSlot
                key={entry.id}
                entry={entry}
                isOnly={panels.length === 1}
                isFocusedPanel={entry === focused}
                isSidebarAndNavigatorHidden={props.isSidebarAndNavigatorHidden}
                isAtLeftEdge={i === 0 && !isSidebarShown && !isNavigatorShown}
                isAtRightEdge={i === panels.length - 1 && !isRightSidebarVisible}
                isLast={i === panels.length - 1}
                proportion={entry.proportion}
                isCompact={isCompact}
                sash={i > 0 && <PanelResizeSash leftIndex={i - 1} rightIndex={i} />}
              />
            ))}
            {panels.length === 0 && (
              <p className="m-auto text-sm text-muted-foreground">{t('session.selectConversation')}</p>
            )}
          </div>
        </div>
      )}
    </div>
  )
}

/** Once the last panel is closed, or in a narrow window, the list comes in place of what had the focus. */
function useArrivalAtList(view: string | undefined): void {
  const { focusZone } = useFocusOperations()
  useEffect(() => {
    if (view === undefined) return
    return afterArrival(() => focusZone('navigator'))
  }, [view, focusZone])
}

/** True while another view comes. */
function useIsNewView(view: string): boolean {
  // Starts out equal to the view, so the first mount is not taken for a change. When the view goes
  // from "a" to "b", the result is true in that very render and stays so until setShown("b") has
  // run two frames later.
  const [shown, setShown] = useState(view)
  useEffect(() => {
    // The first frame still has to take over the new sizes; only then may they slide again.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setShown(view))
    })
    // The variable holds whichever of the two frames is pending, so one cancel is enough at either
    // stage.
    return () => cancelAnimationFrame(frame)
  }, [view])
  return view !== shown
}

/** The focused panel, where things open, may lie outside the row's visible part. */
function useScrollToArrivals(isCompact: boolean) {
  const ref = useRef<HTMLDivElement>(null)
  const arrivals = useAtomValue(panelArrivalsAtom)
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      // PanelSlot sets this attribute. While the list stands alone the strip is not mounted, the
      // ref is null and nothing scrolls.
      const panel = ref.current?.querySelector('[data-panel=focused]')
      const behavior = isCompact ? 'instant' : 'smooth'
      panel?.scrollIntoView({ inline: 'nearest', block: 'nearest', behavior })
    })
    // The arrivals value is never read; it is a dependency so that a new one scrolls again even if
    // the same panel keeps the focus.
    return () => cancelAnimationFrame(frame)
  }, [arrivals, isCompact])
  return ref
}
