import { useCallback, useEffect, useRef, useState } from 'react'
import { getHorizontalResizeGradientStyle, getResizeGradientStyle } from '@/lib/resize-gradient'

/** The glow of one sash. Put `ref` and `handlers` on the area that is touched, the style on the line in it. */
export function useResizeGradient() {
  const { ref, offset, isDragging, handlers } = useSashPointer('y')
  // Only under the pointer: to be measured, the page would have to be laid out with every drawing.
  const height = offset === null ? null : ref.current?.clientHeight
  const gradientStyle = getResizeGradientStyle(offset, height)
  return { ref, mouseY: offset, isDragging, handlers, gradientStyle }
}

/** The same for a sash that lies. */
export function useHorizontalResizeGradient() {
  const { ref, offset, isDragging, handlers } = useSashPointer('x')
  return {
    ref,
    mouseX: offset,
    isDragging,
    handlers,
    gradientStyle: getHorizontalResizeGradientStyle(offset),
  }
}

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>

/** How far along a sash the pointer is: null when it is elsewhere, unless it drags. */
function useSashPointer(axis: 'x' | 'y') {
  const ref = useRef<HTMLDivElement>(null)
  const [offset, setOffset] = useState<number | null>(null)
  const [isDragging, setIsDragging] = useState(false)

  const follow = useCallback(
    ({ clientX, clientY }: Point) => {
      const area = ref.current?.getBoundingClientRect()
      if (area) setOffset(axis === 'x' ? clientX - area.left : clientY - area.top)
    },
    [axis],
  )

  useEffect(() => {
    if (!isDragging) return
    const stop = () => {
      setIsDragging(false)
      setOffset(null)
    }
    // A library that drags may keep the mouse's own events from the page.
    window.addEventListener('pointermove', follow)
    window.addEventListener('pointerup', stop)
    window.addEventListener('pointercancel', stop)
    return () => {
      window.removeEventListener('pointermove', follow)
      window.removeEventListener('pointerup', stop)
      window.removeEventListener('pointercancel', stop)
    }
  }, [isDragging, follow])

  return {
    ref,
    offset,
    isDragging,
    handlers: {
      onMouseMove: (event: Point) => follow(event),
      onMouseLeave: () => !isDragging && setOffset(null),
      onMouseDown: () => setIsDragging(true),
    },
  }
}
