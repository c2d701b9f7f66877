import type { PageElement } from '@lumet/shared/protocol/browser-page'

/** A part of the page: the elements from `start` on, before `end`. */
export interface PagePart {
  outer?: PagePart
  start: number
  end: number
}

/** With the words of its row, if others on the page are alike. */
export interface ListedElement extends PageElement {
  row?: string[]
}

export const splitWords = (text: string): string[] => text.split(/\s+/).filter(Boolean)

/** "Like (3)" is still the same button as "Like (4)". */
export const withoutNumbers = (name: string): string => name.replace(/\d+/g, '#')

const mergeWords = (names: string[][]) => [...new Set(names.flat())]

export const withoutRow = ({ row: _row, ...element }: ListedElement): PageElement => element

/** Elements that an agent could take for each other. */
export function groupAlike(elements: PageElement[]): number[][] {
  const groups = new Map<string, number[]>()
  for (const [place, { ref, role, name }] of elements.entries()) {
    if (!ref) continue
    const kind = `${role} ${withoutNumbers(name)}`
    const group = groups.get(kind)
    if (group) group.push(place)
    else groups.set(kind, [place])
  }
  return [...groups.values()]
}

/** How many rows have each word. */
export function countWords(rows: string[][]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const word of rows.flat()) counts.set(word, (counts.get(word) ?? 0) + 1)
  return counts
}

/**
 * An element's row is the largest part of the page that holds none alike. Where that says no more than the parts of others,
 * it is the next larger one if a row may hold several, or else all since the one before.
 */
export function addRows(elements: ListedElement[], parts: PagePart[]): void {
  const words = elements.map(({ name }) => splitWords(name))
  for (const places of groupAlike(elements)) {
    if (places.length === 1) continue
    const found = places.map((place, i) => {
      const [last, next] = [places[i - 1] ?? -1, places[i + 1] ?? Infinity]
      let part = parts[place]!
      while (part.outer && part.outer.start > last && part.outer.end <= next) part = part.outer
      const { outer = part } = part
      const row = mergeWords(words.slice(part.start, part.end))
      const own = words[place]!
      const beside = row.filter((word) => !own.includes(word)).join(' ')
      const sinceLast = { start: Math.max(last + 1, outer.start), end: place + 1 }
      return { outer, sinceLast, row, beside }
    })
    const counts = countWords(found.map(({ row }) => row))
    const besides = countWords(found.map(({ beside }) => [beside]))
    for (const [i, { outer, sinceLast, row, beside }] of found.entries()) {
      const isCell = row.every((word) => counts.get(word)! > 1)
      const tellsNothing = beside === '' || besides.get(beside)! > 1
      const holdsFew = () =>
        places.filter((place) => place >= outer.start && place < outer.end).length ** 2 <= places.length
      const other = isCell && holdsFew() ? outer : tellsNothing && sinceLast
      elements[places[i]!]!.row = other ? mergeWords(words.slice(other.start, other.end)) : row
    }
  }
}
