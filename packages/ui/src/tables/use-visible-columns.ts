import { useEffect, useState, type RefObject } from 'react'
import type { TableColumn } from './table-types'

/** So many are drawn at once without a thought. */
const FEW_COLUMNS = 60
/** In steps, so that most scrolling draws nothing. */
const STEP = 10

/** Which columns of a very wide table stand in or near the view of its scrolling box. Its header has them all. */
export function useVisibleColumns(box: RefObject<HTMLElement | null>, columns: TableColumn[]) {
  const count = columns.length
  const [{ from, to }, setRange] = useState({ from: 0, to: FEW_COLUMNS })
  useEffect(() => {
    const element = box.current
    if (!element || count <= FEW_COLUMNS) return
    const look = () => {
      const { scrollLeft, clientWidth } = element
      const labels = [...element.querySelectorAll('thead button')]
      const places = labels.map((label) => (label.parentElement as HTMLElement).offsetLeft)
      const first = places.findLastIndex((place) => place <= scrollLeft - clientWidth)
      const last = places.findLastIndex((place) => place <= scrollLeft + 2 * clientWidth)
      const next = { from: Math.max(0, first - (first % STEP)), to: last + STEP - (last % STEP) }
      setRange((known) => (known.from === next.from && known.to === next.to ? known : next))
    }
    const observer = new ResizeObserver(look)
    observer.observe(element)
    element.addEventListener('scroll', look, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', look)
    }
  }, [box, count, columns])
  return count <= FEW_COLUMNS
    ? { from: 0, to: count }
    : { from: Math.min(from, count), to: Math.min(to, count) }
}
