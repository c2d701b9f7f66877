import type { CapturedPage } from './page-copy'

/** What `hasUndrawnRows` needs of a copy. */
export const SCROLL_STYLES = ['overflow-y']

const SHOWS_SOMETHING = /^(#text|IMG|INPUT|TEXTAREA|SELECT|CANVAS|VIDEO|SVG)$/i

/**
 * Whether a table or list keeps room for rows that are in the page only once it is scrolled there: then nothing stands in a
 * part of it that is higher than what is seen at once.
 */
export function hasUndrawnRows({ strings, documents }: CapturedPage): boolean {
  return documents.some(({ layout, nodes }) => {
    const { nodeIndex, bounds, styles, scrollRects = [], clientRects = [] } = layout
    const boxes = new Map(nodeIndex.map((node, i) => [node, i]))
    const scrolls = (i: number) =>
      /auto|scroll/.test(strings[styles[i]?.[0] ?? -1] ?? '') &&
      (scrollRects[i]?.[3] ?? 0) > 2 * (clientRects[i]?.[3] ?? Infinity)
    if (!nodeIndex.some((_, i) => scrolls(i))) return false

    /** By the scrolled part, from where to where something stands in it. */
    const filled = new Map<number, { from: number; to: number }>()
    const scrolledAround: (number | undefined)[] = []
    for (const [node, parent] of nodes.parentIndex.entries()) {
      const box = boxes.get(node)
      const around = scrolledAround[parent]
      scrolledAround[node] = box !== undefined && scrolls(box) ? box : around
      if (box === undefined || around === undefined) continue
      if (!SHOWS_SOMETHING.test(strings[nodes.nodeName[node]!] ?? '')) continue
      const [, top = 0, , height = 0] = bounds[box]!
      const from = top - bounds[around]![1]! + scrollRects[around]![1]!
      const part = filled.get(around) ?? { from, to: from }
      filled.set(around, { from: Math.min(part.from, from), to: Math.max(part.to, from + height) })
    }
    return [...filled].some(([box, { from, to }]) => {
      const seen = clientRects[box]![3]!
      return seen > 0 && (from > seen || scrollRects[box]![3]! - to > seen)
    })
  })
}
