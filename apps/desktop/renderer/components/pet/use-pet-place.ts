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
    let corner = findCorner(view.screen, start)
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
    // Only an observer of the pet's own window goes on while the one that draws it is hidden.
    const { ResizeObserver } = view as Window & typeof globalThis
    const observer = new ResizeObserver(place.apply)
    observer.observe(content.current!)
    return () => observer.disconnect()
  }, [place, content, view])
  return place
}

function findCorner(screen: Screen & { isExtended?: boolean }, start?: Corner): Corner {
  const { availWidth: x, availHeight: y, isExtended } = screen
  if (!start) return { x: x - MARGIN, y: y - MARGIN }
  // It may have stood on a screen that is gone.
  return isExtended ? start : { x: Math.min(start.x, x), y: Math.min(start.y, y) }
}
