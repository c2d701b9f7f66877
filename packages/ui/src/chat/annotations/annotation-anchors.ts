import type { AnnotationSelector } from '@lumet/shared/sessions/annotation-types'

export interface Passage {
  start: number
  end: number
}

const CONTEXT_LENGTH = 32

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

const withoutBlanks = (text = '') => text.replace(/\s/g, '')

export function findPassage(text: string, selectors: readonly AnnotationSelector[]): Passage | undefined {
  const position = selectors.find((selector) => selector.type === 'text-position')
  const quote = selectors.find((selector) => selector.type === 'text-quote')
  if (!quote?.exact) return position && position.end <= text.length ? position : undefined
  const { exact, prefix = '', suffix = '' } = quote
  const wanted = position?.start ?? 0
  const found = findQuote(text, { exact, prefix, suffix }, wanted)
  if (found) return found
  // Older ones have no blanks between the cells of a table.
  const places = Array.from(text.matchAll(/\S/g), ({ index }) => index)
  const solid = {
    exact: withoutBlanks(exact),
    prefix: withoutBlanks(prefix),
    suffix: withoutBlanks(suffix),
  }
  const passage = solid.exact ? findQuote(withoutBlanks(text), solid, wanted) : undefined
  return passage && { start: places[passage.start]!, end: places[passage.end - 1]! + 1 }
}

/** The one most like the wanted one, by what stands around it and by its place. */
function findQuote(
  text: string,
  { exact, prefix, suffix }: { exact: string; prefix: string; suffix: string },
  wanted: number,
): Passage | undefined {
  const places: Passage[] = []
  for (let start = text.indexOf(exact); start >= 0; start = text.indexOf(exact, start + 1)) {
    places.push({ start, end: start + exact.length })
  }
  const likeness = ({ start, end }: Passage) =>
    Number(text.slice(0, start).endsWith(prefix)) + Number(text.startsWith(suffix, end))
  return places.sort(
    (a, b) => likeness(b) - likeness(a) || Math.abs(a.start - wanted) - Math.abs(b.start - wanted),
  )[0]
}
