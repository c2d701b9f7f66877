import type { AnnotationSelector } from '@lumet/shared/sessions/annotation-types'
import { UNDRAWN } from './element-text'

export interface Passage {
  start: number
  end: number
}

export const CONTEXT_LENGTH = 32
/** With the blanks that may have come between. */
const WIDE_CONTEXT = 8 * CONTEXT_LENGTH

/** Names a passage by its place and by its words, so that it is found again when the text is drawn otherwise. */
export function describePassage(text: string, { start, end }: Passage): AnnotationSelector[] {
  return [
    { type: 'text-position', start, end },
    {
      type: 'text-quote',
      exact: text.slice(start, end),
      prefix: text.slice(Math.max(0, start - CONTEXT_LENGTH), start),
      suffix: text.slice(end, end + CONTEXT_LENGTH),
    },
  ]
}

/** Blanks, and what readers in other countries see elsewhere or not at all: to them, € 1.234,50 is 1,234.50 €. */
const LOOSE = /[\s'\u2019\p{Sc}]|(?<=\d)[.,](?=(\d\d,)*\d{3}(?!\d))/gu
const withoutLoose = (text = '') => text.replace(LOOSE, '').replaceAll(',', '.')

/** The rows are those that may be ordered otherwise now, or left out. */
export function findPassage(
  text: string,
  selectors: readonly AnnotationSelector[],
  rows: readonly Passage[] = [],
): Passage | undefined {
  const position = selectors.find((selector) => selector.type === 'text-position')
  const quote = selectors.find((selector) => selector.type === 'text-quote')
  if (!quote?.exact) return position && position.end <= text.length ? position : undefined
  const { exact, prefix = '', suffix = '' } = quote
  const wanted = position?.start ?? 0
  const found = findQuote(text, { exact, prefix, suffix }, wanted, rows)
  if (found) return found
  // Older ones have no blanks between the cells of a table.
  const loose = new Set(Array.from(text.matchAll(LOOSE), ({ index }) => index))
  const places: number[] = []
  const solidIndexes = Array.from({ length: text.length }, (_, index) =>
    loose.has(index) ? places.length : places.push(index) - 1,
  )
  const toSolid = (index: number) => solidIndexes[index] ?? places.length
  const solidRows = rows.map(({ start, end }) => ({ start: toSolid(start), end: toSolid(end) }))
  const solid = {
    exact: withoutLoose(exact),
    prefix: withoutLoose(prefix),
    suffix: withoutLoose(suffix),
  }
  const passage = solid.exact ? findQuote(withoutLoose(text), solid, wanted, solidRows) : undefined
  return passage && { start: places[passage.start]!, end: places[passage.end - 1]! + 1 }
}

const WHOLE = 1000

/** How far what stands beside two passages is the same, from the passages outwards. Rows that aren't drawn end it. */
function compareBeside(wanted: string, found: string): number {
  let same = 0
  while (same < wanted.length && wanted[same] === found[same]) same++
  const isWhole = [wanted[same], found[same]].some((next) => next === undefined || next === UNDRAWN)
  // Where nothing stands to be compared, the other side decides. The text may also have begun or ended there.
  return same + (isWhole ? (same > 0 || wanted === found ? WHOLE : WHOLE / 2) : 0)
}

/** Older ones have fewer blanks, here too. */
const outwards = {
  before: (text: string) => [...withoutLoose(text)].reverse().join(''),
  after: withoutLoose,
}

/** The one most like the wanted one, by what stands around it and by its place. */
function findQuote(
  text: string,
  { exact, prefix, suffix }: { exact: string; prefix: string; suffix: string },
  wanted: number,
  rows: readonly Passage[] = [],
): Passage | undefined {
  const [before, after] = [outwards.before(prefix), outwards.after(suffix)]
  const places: { passage: Passage; likeness: number }[] = []
  for (let start = text.indexOf(exact); start >= 0; start = text.indexOf(exact, start + 1)) {
    const end = start + exact.length
    // Beside a row may stand any other.
    const first = rows.find((row) => row.start <= start && start < row.end)
    const last = rows.find((row) => row.start < end && end <= row.end)
    const sides = [
      compareBeside(
        before,
        outwards.before(text.slice(Math.max(first?.start ?? 0, start - WIDE_CONTEXT), start)),
      ),
      compareBeside(
        after,
        outwards.after(text.slice(end, Math.min(last?.end ?? text.length, end + WIDE_CONTEXT))),
      ),
    ]
    const isOtherRow = (first ?? last) && sides.some((side) => side < WHOLE / 2)
    if (!isOtherRow) places.push({ passage: { start, end }, likeness: sides[0]! + sides[1]! })
  }
  const distance = ({ passage }: { passage: Passage }) => Math.abs(passage.start - wanted)
  const [best] = places.sort((a, b) => b.likeness - a.likeness || distance(a) - distance(b))
  // It may stand in one of the rows that aren't there.
  const isThere = rows.length === 0 && !text.includes(UNDRAWN)
  return best && (best.likeness > WHOLE / 2 || isThere) ? best.passage : undefined
}
