/** How much of its text must have stayed for a row to be the same: all, all but what measures, or counts too, or only the words. */
export type Exactness = 'all' | 'numbers' | 'names' | 'words'

/** Not in names such as "#7" and "INV-7". */
const BEGIN = String.raw`(?<![\p{L}#№][-\d]*|\d)[+-]?`
const MEASURES = [
  // 12:05 and 1,200.50
  String.raw`\d+(?:[.,:]\d+)+`,
  // 7 items, 7 €, 7%
  String.raw`\d+(?=\s?[\p{L}\p{Sc}%])`,
  // € 7
  String.raw`(?<=\p{Sc}\s?)\d+`,
]
/** 7, but not "Order 7" or 70012 */
const COUNT = String.raw`(?<!\p{L}\s)\d{1,3}(?!\d)`

/** What may have changed, as patterns. */
export const CHANGING: Record<Exactness, string> = {
  all: '(?!)',
  numbers: `${BEGIN}(?:${MEASURES.join('|')})`,
  names: `${BEGIN}(?:${[...MEASURES, COUNT].join('|')})`,
  words: String.raw`\d+(?:[.,:]\d+)*`,
}

const PATTERNS = Object.fromEntries(
  Object.entries(CHANGING).map(([exactness, pattern]) => [exactness, new RegExp(pattern, 'gu')]),
) as Record<Exactness, RegExp>

export const toName = (text: string, exactness: Exactness): string => text.replace(PATTERNS[exactness], '')
