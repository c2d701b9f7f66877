import { useCallback, useRef, type PointerEvent } from 'react'

/** For so long the press that opened a menu is let go. Whoever holds it longer goes to an item and chooses that. */
const OPENING_PRESS_MS = 300

/** For a menu's content: the hand often moves a little while it opens the menu, and would do what stands first. */
export function useOpeningPress() {
  const openedAt = useRef(0)
  const ref = useCallback((element: HTMLElement | null) => {
    if (element) openedAt.current = performance.now()
  }, [])
  const onPointerUpCapture = useCallback((event: PointerEvent) => {
    if (event.timeStamp - openedAt.current < OPENING_PRESS_MS) event.stopPropagation()
  }, [])
  return { ref, onPointerUpCapture }
}
