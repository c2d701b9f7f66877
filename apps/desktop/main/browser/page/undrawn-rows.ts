import type { CapturedPage } from './page-copy'

/** What `hasUndrawnRows` needs of a copy. */
export const SCROLL_STYLES = ['overflow-y']

const SHOWS_SOMETHING = /^(#text|IMG|INPUT|TEXTAREA|SELECT|CANVAS|VIDEO|SVG)$/i

/** Of what can be scrolled: all of it, and the part in which something stands. */
interface Contents {
  top: number
  bottom: number
  from: number
  to: number
}

/**
 * Whether a table or list keeps room for rows that are in the page only once it is scrolled there: then nothing stands in a
 * part of it that is higher than what is seen at once.
 */
export function hasUndrawnRows({ strings, documents }: CapturedPage): boolean {
  const scrolls = (styles: number[] = []) => /^(auto|scroll)$/.test(strings[styles[0] ?? -1] ?? '')
  return documents.some(({ layout: { nodeIndex, bounds, styles }, nodes }) => {
    const boxes = new Map(nodeIndex.map((node, i) => [node, i]))
    const contents = new Map<number, Contents>()
    const scrolledAround: (number | undefined)[] = []
    for (const [node, parent] of nodes.parentIndex.entries()) {
      const box = boxes.get(node)
      const around = scrolledAround[parent]
      scrolledAround[node] = box !== undefined && scrolls(styles[box]) ? box : around
      if (box === undefined || around === undefined) continue
      const [, top = 0, , height = 0] = bounds[box]!
      const bottom = top + height
      const known = contents.get(around) ?? { top, bottom, from: Infinity, to: -Infinity }
      const isFilled = SHOWS_SOMETHING.test(strings[nodes.nodeName[node]!] ?? '')
      contents.set(around, {
        top: Math.min(known.top, top),
        bottom: Math.max(known.bottom, bottom),
        from: isFilled ? Math.min(known.from, top) : known.from,
        to: isFilled ? Math.max(known.to, bottom) : known.to,
      })
    }
    return [...contents].some(([box, { top, bottom, from, to }]) => {
      const seen = bounds[box]![3]!
      return seen > 0 && from < Infinity && (from - top > seen || bottom - to > seen)
    })
  })
}
