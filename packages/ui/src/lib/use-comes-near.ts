import { useEffect, useState, type RefObject } from 'react'

const listeners = new WeakMap<Element, () => void>()
let observer: IntersectionObserver | undefined

/** Turns true for good when the element is about to be scrolled into view. */
export function useComesNear(ref: RefObject<Element | null>, isNearFromStart: boolean): boolean {
  const [isNear, setIsNear] = useState(isNearFromStart)
  useEffect(() => {
    const element = ref.current
    if (isNear || !element) return
    observer ??= new IntersectionObserver(
      (entries) => entries.forEach((entry) => entry.isIntersecting && listeners.get(entry.target)?.()),
      // Also counts inside of scrolling elements, unlike `rootMargin`.
      { scrollMargin: '800px' },
    )
    listeners.set(element, () => setIsNear(true))
    observer.observe(element)
    return () => observer?.unobserve(element)
  }, [ref, isNear])
  return isNear
}
