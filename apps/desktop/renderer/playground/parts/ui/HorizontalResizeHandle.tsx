/*
 * Reports vertical dragging to its owner, which does the resizing. Pressing the handle notes the
 * pointer's height and starts the drag; from then on the window is listened to, so the drag goes
 * on when the pointer leaves the thin handle.
 */
import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useEffectEvent, useRef, type MouseEvent } from 'react'
import { useHorizontalResizeGradient } from '@/hooks/use-resize-gradient'

export interface HorizontalResizeHandleProps {
  /** Takes how far the pointer went down since the last call. */
  onResize: (delta: number) => void
  onResizeEnd?: () => void
  className?: string
}

/** Between two areas, one above the other. Their owner changes the heights. */
export function HorizontalResizeHandle({ onResize, onResizeEnd, className }: HorizontalResizeHandleProps) {
  const { ref, isDragging, handlers, gradientStyle } = useHorizontalResizeGradient()
  const lastY = useRef(0)
  const startDrag = (event: MouseEvent) => {
    // Keeps the browser from selecting text during the drag.
    event.preventDefault()
    lastY.current = event.clientY
    // `startDrag` replaces the hook's own `onMouseDown`, being set after the spread, so it must
    // call that one itself.
    handlers.onMouseDown()
  }
  const move = useEffectEvent(({ clientY }: PointerEvent) => {
    // Each call gives the step since the last one: from 100, moves to 104 and 101 report 4 and -3.
    onResize(clientY - lastY.current)
    lastY.current = clientY
  })
  const end = useEffectEvent(() => onResizeEnd?.())

  useEffect(() => {
    if (!isDragging) return
    const onMove = (event: PointerEvent) => move(event)
    window.addEventListener('pointermove', onMove)
    return () => {
      window.removeEventListener('pointermove', onMove)
      // Cleanup also runs when the handle is unmounted in the middle of a drag, so the owner still
      // hears of the end.
      end()
    }
  }, [isDragging])

  return (
    <div className={cn('relative h-px w-full shrink-0', className)}>
      <div
        ref={ref}
        className="absolute inset-x-0 -inset-y-1.5 z-panel flex cursor-row-resize items-center"
        {...handlers}
        onMouseDown={startDrag}
      >
        <div className="h-px w-full bg-border" />
        <div className="absolute inset-x-0 h-0.5" style={gradientStyle} />
      </div>
    </div>
  )
}
