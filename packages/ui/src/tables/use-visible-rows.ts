import { useEffect, useState, type RefObject } from 'react'
import { flushSync } from 'react-dom'

const SPARE_ROWS = 20

/** Whether a marked text reaches over the first rows in the box, or over its last. */
function findMarkedEnds(box: HTMLElement): { first: boolean; last: boolean } | undefined {
  const selection = getSelection()
  const range = selection?.rangeCount && !selection.isCollapsed ? selection.getRangeAt(0) : undefined
  if (!range?.intersectsNode(box)) return undefined
  return { first: !box.contains(range.startContainer), last: !box.contains(range.endContainer) }
}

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
  const [copied, setCopied] = useState<ReturnType<typeof findMarkedEnds>>()
  useEffect(() => {
    // The browser copies a text with the rows that it finds in its midst.
    const copy = () => {
      const ends = box.current ? findMarkedEnds(box.current) : undefined
      if (!ends?.first && !ends?.last) return
      flushSync(() => setCopied(ends))
      setTimeout(() => setCopied(undefined))
    }
    document.addEventListener('copy', copy, true)
    return () => document.removeEventListener('copy', copy, true)
  }, [box])
  const start = Math.min(Math.max(0, first - SPARE_ROWS), count)
  const end = Math.min(count, first + Math.ceil(height / rowHeight) + 2 * SPARE_ROWS)
  return { start: copied?.first ? 0 : start, end: copied?.last ? count : end }
}
