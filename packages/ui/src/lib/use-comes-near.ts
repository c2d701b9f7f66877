import { useEffect, useState, type RefObject } from 'react'

const listeners = new WeakMap<Element, (isThere: boolean) => void>()
let observer: IntersectionObserver | undefined

/** What takes long to draw waits for so long, in milliseconds: on the way to the end of a chat one passes by all of it. */
export const PASSING_MS = 150

/** Turns true for good when the element is about to be scrolled into view, and has stayed there for some time. */
export function useComesNear(
  ref: RefObject<Element | null>,
  isNearFromStart: boolean,
  passingMs = 0,
): boolean {
  const [isNear, setIsNear] = useState(isNearFromStart)
  useEffect(() => {
    const element = ref.current
    if (isNear || !element) return
    observer ??= new IntersectionObserver(
      (entries) => entries.forEach((entry) => listeners.get(entry.target)?.(entry.isIntersecting)),
      // Also counts inside of scrolling elements, unlike `rootMargin`.
      { scrollMargin: '800px' },
    )
    let timer: ReturnType<typeof setTimeout> | undefined
    listeners.set(element, (isThere) => {
      clearTimeout(timer)
      if (isThere && passingMs === 0) setIsNear(true)
      else if (isThere) timer = setTimeout(() => setIsNear(true), passingMs)
    })
    observer.observe(element)
    return () => {
      clearTimeout(timer)
      observer?.unobserve(element)
    }
  }, [ref, isNear, passingMs])
  return isNear
}
