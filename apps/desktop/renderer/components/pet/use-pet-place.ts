import { useEffect, useMemo, type RefObject } from 'react'

export interface Corner {
  x: number
  y: number
}

/** The browser draws no narrower one. */
const MIN_WIDTH = 240
const MARGIN = 24

/**
 * Keeps the pet's window as large as what it shows, since it covers what lies beneath. Its lower right corner, in which
 * the pet sits, stays where it is.
 */
export function usePetPlace(view: Window, content: RefObject<HTMLElement | null>, start?: Corner) {
  const place = useMemo(() => {
    const { availWidth, availHeight } = view.screen
    let corner = {
      x: Math.min(start?.x ?? Infinity, availWidth - (start ? 0 : MARGIN)),
      y: Math.min(start?.y ?? Infinity, availHeight - (start ? 0 : MARGIN)),
    }
    const apply = () => {
      if (!content.current) return
      const { offsetWidth, offsetHeight } = content.current
      const width = Math.max(MIN_WIDTH, offsetWidth) + view.outerWidth - view.innerWidth
      const height = offsetHeight + view.outerHeight - view.innerHeight
      void window.desktopApi.placePetWindow({ x: corner.x - width, y: corner.y - height, width, height })
    }
    return {
      apply,
      /** The user can also move the window by its own bar. */
      read: () => (corner = { x: view.screenX + view.outerWidth, y: view.screenY + view.outerHeight }),
      moveTo(next: Corner) {
        corner = next
        apply()
      },
    }
  }, [view, content, start])
  useEffect(() => {
    const observer = new ResizeObserver(place.apply)
    observer.observe(content.current!)
    return () => observer.disconnect()
  }, [place, content])
  return place
}
