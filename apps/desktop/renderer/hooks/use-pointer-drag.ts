import { useRef, type PointerEvent } from 'react'

/** Handlers for a handle: from the press on, they tell how far the pointer has moved since. */
export function usePointerDrag<Start>(
  onStart: () => Start,
  onMove: (start: Start, x: number, y: number) => void,
) {
  const drag = useRef<{ start: Start; x: number; y: number }>(undefined)
  return {
    onPointerDown(event: PointerEvent) {
      event.preventDefault()
      event.currentTarget.setPointerCapture(event.pointerId)
      drag.current = { start: onStart(), x: event.clientX, y: event.clientY }
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const from = drag.current
      if (from) onMove(from.start, clientX - from.x, clientY - from.y)
    },
    onLostPointerCapture() {
      drag.current = undefined
    },
  }
}
