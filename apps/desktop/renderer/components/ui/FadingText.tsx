import { cn } from '@lumet/ui/lib/cn'
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react'

export interface FadingTextProps {
  children: ReactNode
  className?: string
  /** In pixels. */
  fadeWidth?: number
}

/** One line that fades out at its end, but only while it is too long for its place. */
export function FadingText({ children, className, fadeWidth = 24 }: FadingTextProps) {
  const ref = useRef<HTMLSpanElement>(null)
  const [overflows, setOverflows] = useState(false)

  useLayoutEffect(() => {
    const element = ref.current!
    const measure = () => setOverflows(element.scrollWidth > element.clientWidth)
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    measure()
    return () => observer.disconnect()
  }, [children])

  const mask = `linear-gradient(to right, black calc(100% - ${fadeWidth}px), transparent)`
  return (
    <span
      ref={ref}
      className={cn('block min-w-0 overflow-hidden whitespace-nowrap', className)}
      style={overflows ? { maskImage: mask } : undefined}
    >
      {children}
    </span>
  )
}
