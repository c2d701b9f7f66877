import type { PageElement } from '@lumet/shared/protocol/browser-page'

/** What the agent knows an element by. */
export interface ToldElement {
  /** Nothing for a field, which may be called by what is typed into it. */
  name?: string
  /** What a field holds. */
  value?: string
  /** Of several alike, the words that stand before this one alone, without figures that may change at any time. */
  before: string[]
  /** How many lines above it belong to it, where none alike stands there. */
  reach: number
}

/** To tell the agent where the element stands now. */
const MAX_WORDS = 12
const FIELDS = /^(textbox|searchbox|combobox|spinbutton|slider|listbox)$/

/** Prices, sums, how long ago something was: "12.50", "+3%", "2h". */
const FIGURE = /^[^\p{L}]*\p{N}[^\p{L}]*\p{L}{0,3}$/u

/** "Like (3)" is still the same button as "Like (4)". */
const withoutNumbers = (name: string) => name.replace(/\d+/g, '#')
const kindOf = ({ role, name }: PageElement) => `${role} ${withoutNumbers(name)}`
const split = (text: string) => text.split(/\s+/).filter(Boolean)
const readWords = (elements: PageElement[], start: number, end: number) =>
  new Set(elements.slice(Math.max(0, start), end).flatMap(({ name }) => split(name)))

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
      const { ref, role, name, value } = elements[place]!
      const own = [...words[i]!].filter((word) => counts.get(word) === 1)
      const isNumbered = places.length > 1 && own.length === 0
      // A row may begin with the number that it goes by.
      const named = own.findIndex((word) => !FIGURE.test(word))
      const before = own.filter((word, at) => named < 0 || at < named || !FIGURE.test(word))
      told.set(ref!, {
        ...(!FIELDS.test(role) && { name: isNumbered ? name : withoutNumbers(name) }),
        value,
        before,
        reach,
      })
    }
  }
  return told
}

/** The agent knows what it fills in: a row is still the same with that in place of what stood there. */
export function tellFilled(told: Map<string, ToldElement>, ref: string, text: string): void {
  const field = told.get(ref)
  if (!field) return
  const old = split(field.value ?? '')
  field.value = text
  for (const each of told.values()) {
    const others = each.before.filter((word) => !old.includes(word))
    if (others.length < each.before.length) each.before = [...others, ...split(text)]
  }
}

/** What the element is now, if the page has put another thing in its place, as lists do that draw their rows anew. */
export function findOther(told: ToldElement, elements: PageElement[], ref: string): string | undefined {
  const place = elements.findIndex((element) => element.ref === ref)
  const element = elements[place]
  if (!element) return undefined
  const { role, name } = element
  const above = elements.slice(0, place).findLastIndex((each) => each.ref && kindOf(each) === kindOf(element))
  const words = readWords(elements, above < 0 ? place - told.reach : above + 1, place)
  const isCalledSo = told.name === undefined || told.name === name || told.name === withoutNumbers(name)
  const kept = told.before.filter((word) => words.has(word))
  const isThere = kept.length * 2 > told.before.length || told.before.length === 0
  if (isCalledSo && isThere) return undefined
  const near = [...words].slice(-MAX_WORDS).join(' ')
  return `${role} "${name}"${near && ` after "${near}"`}`
}
