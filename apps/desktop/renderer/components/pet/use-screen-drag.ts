import { useRef, type PointerEvent } from 'react'

interface ScreenDrag<Start> {
  onStart: () => Start
  onMove: (start: Start, x: number, y: number) => void
  onEnd?: () => void
}

/** Handlers for a handle in a window that moves along: they tell how far the pointer has moved on the screen. */
export function useScreenDrag<Start>({ onStart, onMove, onEnd }: ScreenDrag<Start>) {
  const drag = useRef<{ start: Start; x: number; y: number }>(undefined)
  return {
    onPointerDown(event: PointerEvent) {
      // A handle within another one is dragged alone.
      event.stopPropagation()
      if (event.button !== 0) return
      event.currentTarget.setPointerCapture(event.pointerId)
      drag.current = { start: onStart(), x: event.screenX, y: event.screenY }
    },
    onPointerMove(event: PointerEvent) {
      const from = drag.current
      if (!from) return
      event.stopPropagation()
      onMove(from.start, event.screenX - from.x, event.screenY - from.y)
    },
    onLostPointerCapture(event: PointerEvent) {
      event.stopPropagation()
      if (drag.current) onEnd?.()
      drag.current = undefined
    },
  }
}
