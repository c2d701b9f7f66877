import type { PageElement } from '@lumet/shared/protocol/browser-page'

/** What the agent knows an element by. */
export interface ToldElement {
  /** Nothing for a field, which may be called by what is typed into it. */
  name?: string
  /** Of several alike, the words that stand before this one alone. */
  before: string[]
  /** How many lines above it belong to it, where none alike stands there. */
  reach: number
}

/** To tell the agent where the element stands now. */
const MAX_WORDS = 12
const FIELDS = /^(textbox|searchbox|combobox|spinbutton|slider|listbox)$/

/** "Like (3)" is still the same button as "Like (4)". */
const withoutNumbers = (name: string) => name.replace(/\d+/g, '#')
const kindOf = ({ role, name }: PageElement) => `${role} ${withoutNumbers(name)}`
const readWords = (elements: PageElement[], start: number, end: number) =>
  new Set(elements.slice(Math.max(0, start), end).flatMap(({ name }) => name.split(/\s+/).filter(Boolean)))

/** Rows are told apart by what stands between the "Delete" of the row above and their own. */
export function describeTold(elements: PageElement[]): Map<string, ToldElement> {
  const told = new Map<string, ToldElement>()
  const alike = new Map<string, number[]>()
  for (const [place, element] of elements.entries()) {
    if (!element.ref) continue
    const places = alike.get(kindOf(element))
    if (places) places.push(place)
    else alike.set(kindOf(element), [place])
  }
  for (const places of alike.values()) {
    const reach = places.length > 1 ? places[1]! - places[0]! - 1 : 0
    const words = places.map((place, i) =>
      readWords(elements, (places[i - 1] ?? place - reach - 1) + 1, place),
    )
    const counts = new Map<string, number>()
    for (const word of words.flatMap((each) => [...each])) counts.set(word, (counts.get(word) ?? 0) + 1)
    for (const [i, place] of places.entries()) {
      const { ref, role, name } = elements[place]!
      const before = [...words[i]!].filter((word) => counts.get(word) === 1)
      const isNumbered = places.length > 1 && before.length === 0
      told.set(ref!, {
        ...(!FIELDS.test(role) && { name: isNumbered ? name : withoutNumbers(name) }),
        before,
        reach,
      })
    }
  }
  return told
}

/**
 * What the element is now, if the page has put another thing in its place, as lists do that draw their rows anew. Some of
 * the words may change at any time: prices, sums, how long ago something was.
 */
export function findOther(told: ToldElement, elements: PageElement[], ref: string): string | undefined {
  const place = elements.findIndex((element) => element.ref === ref)
  const element = elements[place]
  if (!element) return undefined
  const { role, name } = element
  const above = elements.slice(0, place).findLastIndex((each) => each.ref && kindOf(each) === kindOf(element))
  const words = readWords(elements, above < 0 ? place - told.reach : above + 1, place)
  const isCalledSo = told.name === undefined || told.name === name || told.name === withoutNumbers(name)
  const kept = told.before.filter((word) => words.has(word))
  if (isCalledSo && kept.length * 2 >= told.before.length) return undefined
  const near = [...words].slice(-MAX_WORDS).join(' ')
  return `${role} "${name}"${near && ` after "${near}"`}`
}
