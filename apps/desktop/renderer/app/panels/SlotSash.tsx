/*
 * Draws the grip in the gap beside a column and reports the width that the pointer asks for. A
 * press measures the column's left edge, reports the drag as active and leaves the moves to
 * trackDrag until release.
 */
import type { MouseEvent } from 'react'
import { useResizeGradient } from '@/hooks/use-resize-gradient'
import { PANEL_GAP, PANEL_SASH_HALF_HIT_WIDTH, PANEL_SASH_HIT_WIDTH } from '@/components/ui/panel-layout'
import { SashLine } from './SashLine'
import { trackDrag } from './track-drag'

export interface SlotSashProps {
  onResize: (width: number) => void
  onActive: (isActive: boolean) => void
}

/** In the gap right of a column: makes it wider or narrower. */
export function SlotSash({ onResize, onActive }: SlotSashProps) {
  const { ref, handlers, gradientStyle } = useResizeGradient()
  const startDrag = (event: MouseEvent) => {
    event.preventDefault()
    handlers.onMouseDown()
    // The parent is the column itself: with its left edge at 200, a pointer at 520 reports 320. No
    // limits are applied here.
    const left = ref.current?.parentElement?.getBoundingClientRect().left ?? 0
    onActive(true)
    trackDrag(
      (x) => onResize(x - left),
      () => onActive(false),
    )
  }
  return (
    <div
      ref={ref}
      className="absolute inset-y-0 z-panel flex cursor-col-resize justify-center"
      style={{ right: -PANEL_GAP / 2 - PANEL_SASH_HALF_HIT_WIDTH, width: PANEL_SASH_HIT_WIDTH }}
      {...handlers}
      onMouseDown={startDrag}
    >
      <SashLine style={gradientStyle} />
    </div>
  )
}
