import { useEffect, useState, type RefObject } from 'react'
import { findPlace, type Place } from './marked-cells'

/**
 * In which cells of a table the marked text begins and ends. They are to stay in the page when they are scrolled out of
 * view: the browser would mark others in their place.
 */
export function useMarkedEnds(box: RefObject<HTMLElement | null>): Place[] {
  const [ends, setEnds] = useState<Place[]>([])
  useEffect(() => {
    const element = box.current
    let known: Place[] = []
    const look = () => {
      const { anchorNode = null, focusNode = null } = getSelection() ?? {}
      const inTable = [anchorNode, focusNode].filter((node) => element?.contains(node))
      const found = inTable.flatMap((node) => findPlace(node) ?? []).filter(({ row }) => row >= 0)
      // Somebody may be pulling the text out of the table, and back.
      if (found.length > 0) known = found
    }
    const scroll = () => setEnds(known)
    document.addEventListener('selectionchange', look)
    element?.addEventListener('scroll', scroll, { passive: true })
    return () => {
      document.removeEventListener('selectionchange', look)
      element?.removeEventListener('scroll', scroll)
    }
  }, [box])
  return ends
}
