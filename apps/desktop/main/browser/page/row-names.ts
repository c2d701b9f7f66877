/** How much of its text must have stayed for a row to be the same: all, all but what counts or measures, or only the words. */
export type Exactness = 'all' | 'names' | 'words'

/** Not in names such as "#7" and "INV-7". */
const BEGIN = String.raw`(?<![\p{L}#№][-\d]*|\d)[+-]?`
const AMOUNTS = [
  // 12:05 and 1,200.50
  String.raw`\d+(?:[.,:]\d+)+`,
  // 7 items, 7 €, 7%
  String.raw`\d+(?=\s?[\p{L}\p{Sc}%])`,
  // € 7
  String.raw`(?<=\p{Sc}\s?)\d+`,
  // 7, but not "Order 7" or 70012
  String.raw`(?<!\p{L}\s)\d{1,3}(?!\d)`,
]

/** What may have changed, as patterns. */
export const CHANGING: Record<Exactness, string> = {
  all: '(?!)',
  names: `${BEGIN}(?:${AMOUNTS.join('|')})`,
  words: String.raw`\d+(?:[.,:]\d+)*`,
}

export const toName = (text: string, exactness: Exactness): string =>
  text.replace(new RegExp(CHANGING[exactness], 'gu'), '')
