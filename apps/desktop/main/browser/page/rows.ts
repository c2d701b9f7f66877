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

const readWords = (elements: PageElement[], start: number, end: number) => [
  ...new Set(elements.slice(start, end).flatMap(({ name }) => splitWords(name))),
]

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

/** An element's row is the largest part of the page that holds none alike. */
export function addRows(elements: ListedElement[], parts: PagePart[]): void {
  for (const places of groupAlike(elements)) {
    if (places.length === 1) continue
    const found = places.map((place, i) => {
      const [last, next] = [places[i - 1] ?? -1, places[i + 1] ?? Infinity]
      let part = parts[place]!
      while (part.outer && part.outer.start > last && part.outer.end <= next) part = part.outer
      const { outer = part } = part
      const row = readWords(elements, part.start, part.end)
      const own = splitWords(elements[place]!.name)
      // Where the page has no parts for its rows, they end with the element.
      const hasPart = row.some((word) => !own.includes(word))
      return { outer, row: hasPart ? row : readWords(elements, Math.max(last + 1, outer.start), place + 1) }
    })
    const counts = countWords(found.map(({ row }) => row))
    for (const [i, { outer, row }] of found.entries()) {
      // A row may hold several, each in a cell that is like those of other rows.
      const isCell = row.every((word) => counts.get(word)! > 1)
      const holdsFew = () =>
        places.filter((place) => place >= outer.start && place < outer.end).length ** 2 <= places.length
      elements[places[i]!]!.row = isCell && holdsFew() ? readWords(elements, outer.start, outer.end) : row
    }
  }
}
