import { useEffect, useState, type RefObject } from 'react'
import { watchNearness } from './watch-nearness'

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
    if (isNear || !ref.current) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const stop = watchNearness(ref.current, ({ isIntersecting }) => {
      clearTimeout(timer)
      if (isIntersecting && passingMs === 0) setIsNear(true)
      else if (isIntersecting) timer = setTimeout(() => setIsNear(true), passingMs)
    })
    return () => {
      clearTimeout(timer)
      stop()
    }
  }, [ref, isNear, passingMs])
  return isNear
}
