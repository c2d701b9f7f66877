/*
 * Draws the grip between two neighbouring content panels and turns a drag or a double-click into
 * new proportions for both. A press measures the two panels' elements once; each pointer move then
 * goes from trackDrag through shareWidth to resizePanelsAtom. The two new values add up to the
 * pair's former sum.
 */
import { useAtomValue, useSetAtom } from 'jotai'
import type { MouseEvent } from 'react'
import { useResizeGradient } from '@/hooks/use-resize-gradient'
import { panelStackAtom, resizePanelsAtom } from '@/navigation/panel-stack'
import { trackDrag } from './track-drag'
import {
  PANEL_MIN_WIDTH,
  PANEL_SASH_FLEX_MARGIN,
  PANEL_SASH_HALF_HIT_WIDTH,
  PANEL_SASH_HIT_WIDTH,
} from '@/components/ui/panel-layout'
import { SashLine } from './SashLine'

export interface PanelResizeSashProps {
  /** Places in the stack. */
  leftIndex: number
  rightIndex: number
}

/** Between two content panels: moves their border, or makes them equal when pressed twice. */
export function PanelResizeSash({ leftIndex, rightIndex }: PanelResizeSashProps) {
  const stack = useAtomValue(panelStackAtom)
  const resize = useSetAtom(resizePanelsAtom)
  const { ref, handlers, gradientStyle } = useResizeGradient()
  const [left, right] = [stack[leftIndex], stack[rightIndex]]
  const sum = (left?.proportion ?? 0.5) + (right?.proportion ?? 0.5)

  const startDrag = (event: MouseEvent) => {
    event.preventDefault()
    handlers.onMouseDown()
    // The ref sits on the hit area; its parent is the zero-width flex item, whose siblings have to
    // be the two panels' own elements. Anything put between them would be measured instead.
    const sash = ref.current?.parentElement
    const [leftPanel, rightPanel] = [sash?.previousElementSibling, sash?.nextElementSibling]
    if (!leftPanel || !rightPanel) return
    const leftWidth = leftPanel.getBoundingClientRect().width
    const width = leftWidth + rightPanel.getBoundingClientRect().width
    trackDrag((x) => {
      // Two panels of 500 pixels with a sum of 1, dragged 100 to the right, give 600 / 1000 = 0.6
      // and 0.4, unless a minimum width steps in.
      const share = shareWidth(leftWidth + x - event.clientX, width) * sum
      resize(leftIndex, rightIndex, share, sum - share)
    })
  }
  const makeEqual = () => {
    if (left && right) resize(leftIndex, rightIndex, sum / 2, sum / 2)
  }

  return (
    <div className="relative z-panel w-0" style={{ marginInline: PANEL_SASH_FLEX_MARGIN }}>
      <div
        ref={ref}
        className="absolute inset-y-0 flex cursor-col-resize justify-center"
        style={{ left: -PANEL_SASH_HALF_HIT_WIDTH, width: PANEL_SASH_HIT_WIDTH }}
        {...handlers}
        onMouseDown={startDrag}
        onDoubleClick={makeEqual}
      >
        <SashLine style={gradientStyle} />
      </div>
    </div>
  )
}

/** The left panel's share when it would be that wide. */
function shareWidth(leftWidth: number, width: number): number {
  let left = Math.max(leftWidth, PANEL_MIN_WIDTH)
  // The right panel's minimum is applied last, so it wins when the pair is too narrow for both.
  if (width - left < PANEL_MIN_WIDTH) left = width - PANEL_MIN_WIDTH
  return left / width
}
