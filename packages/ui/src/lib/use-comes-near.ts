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
    const element = ref.current
    if (isNear || !element) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let stop: () => void
    const watch = (isSecondLook: boolean) => {
      stop = watchNearness(element, ({ isIntersecting }) => {
        clearTimeout(timer)
        if (!isIntersecting) isSecondLook = false
        else if (isSecondLook || passingMs === 0) setIsNear(true)
        else timer = setTimeout(lookAgain, passingMs)
      })
    }
    // A busy page hears late of what has gone by meanwhile.
    const lookAgain = () => {
      stop()
      watch(true)
    }
    watch(false)
    return () => {
      clearTimeout(timer)
      stop()
    }
  }, [ref, isNear, passingMs])
  return isNear
}
