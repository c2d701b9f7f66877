import { useEffect, useState, type RefObject } from 'react'

const SPARE_ROWS = 20

/** Which rows of a long list stand in or near the view of its scrolling box. */
export function useVisibleRows(box: RefObject<HTMLElement | null>, count: number, rowHeight: number) {
  const [first, setFirst] = useState(0)
  const [height, setHeight] = useState(400)
  useEffect(() => {
    const element = box.current
    if (!element) return
    // In steps, so that most scrolling draws nothing.
    const scroll = () => {
      const row = Math.floor(element.scrollTop / rowHeight)
      setFirst(Math.max(0, row - (row % SPARE_ROWS)))
    }
    const observer = new ResizeObserver(() => setHeight(element.clientHeight))
    observer.observe(element)
    element.addEventListener('scroll', scroll, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', scroll)
    }
  }, [box, rowHeight])
  const start = Math.min(Math.max(0, first - SPARE_ROWS), count)
  const end = Math.min(count, first + Math.ceil(height / rowHeight) + 2 * SPARE_ROWS)
  return { start, end }
}
