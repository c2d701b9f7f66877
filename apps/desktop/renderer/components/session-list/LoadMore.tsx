import { Spinner } from '@lumet/ui/controls/Spinner'
import { useEffect, useRef } from 'react'

/** Stands after the last row while there are more, and asks for them before it comes into view. */
export function LoadMore({ onNear }: { onNear: () => void }) {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && onNear(),
      // Also counts inside of scrolling elements, unlike `rootMargin`.
      { scrollMargin: '400px' },
    )
    observer.observe(ref.current!)
    return () => observer.disconnect()
  }, [onNear])
  return (
    <div ref={ref} className="flex justify-center py-3 text-muted-foreground">
      <Spinner />
    </div>
  )
}
