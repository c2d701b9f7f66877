import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useState } from 'react'

const INTERVAL_MS = 5000
const FADE_MS = 300

/** Lies over the empty text field and lets every click through. */
export function RotatingPlaceholder({ texts, className }: { texts: string[]; className?: string }) {
  const [index, setIndex] = useState(0)
  const [isFaded, setFaded] = useState(false)
  const count = texts.length

  useEffect(() => {
    if (count < 2) return undefined
    let swap: ReturnType<typeof setTimeout>
    const timer = setInterval(() => {
      // Nobody is about to write there, and each fading has the whole window drawn many times.
      if (!document.hasFocus()) return
      setFaded(true)
      swap = setTimeout(() => {
        setIndex((last) => last + 1)
        setFaded(false)
      }, FADE_MS)
    }, INTERVAL_MS)
    return () => {
      clearInterval(timer)
      clearTimeout(swap)
    }
  }, [count])

  return (
    <div
      aria-hidden
      className={cn(
        'pointer-events-none absolute inset-0 truncate text-faint-foreground transition-opacity duration-300 ease-in-out select-none',
        isFaded && 'opacity-0',
        className,
      )}
    >
      {texts[index % count]}
    </div>
  )
}
