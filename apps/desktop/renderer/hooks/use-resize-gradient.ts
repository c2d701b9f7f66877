import { useEffect, useRef, useState, type MouseEvent } from 'react'
import { getResizeGradientStyle } from '@/lib/resize-gradient'

/** The glow of one sash. Put `ref` and `handlers` on the area that is touched, the style on the line in it. */
export function useResizeGradient() {
  const ref = useRef<HTMLDivElement>(null)
  const [mouseY, setMouseY] = useState<number | null>(null)
  const [isDragging, setIsDragging] = useState(false)
  const follow = (event: { clientY: number }) => {
    if (ref.current) setMouseY(event.clientY - ref.current.getBoundingClientRect().top)
  }

  useEffect(() => {
    if (!isDragging) return
    const stop = () => {
      setIsDragging(false)
      setMouseY(null)
    }
    window.addEventListener('mousemove', follow)
    window.addEventListener('mouseup', stop)
    return () => {
      window.removeEventListener('mousemove', follow)
      window.removeEventListener('mouseup', stop)
    }
  }, [isDragging])

  return {
    ref,
    mouseY,
    isDragging,
    handlers: {
      onMouseMove: (event: MouseEvent) => follow(event),
      onMouseLeave: () => !isDragging && setMouseY(null),
      onMouseDown: () => setIsDragging(true),
    },
    gradientStyle: getResizeGradientStyle(mouseY, ref.current?.clientHeight),
  }
}
