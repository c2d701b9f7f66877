/** The punctuation of Chinese texts, for a class of a regular expression. It often follows an address without a blank. */
export const FULL_WIDTH_MARKS =
  '\\u2014\\u2018-\\u201d\\u2026\\u3000-\\u303f\\uff01-\\uff0f\\uff1a-\\uff20\\uff3b-\\uff40\\uff5b-\\uff65'

const MARK = new RegExp(`[${FULL_WIDTH_MARKS}]`)

/** How much of what reads like an address belongs to it. */
export function findAddressEnd(text: string): number {
  const end = text.search(MARK)
  return end < 0 ? text.length : end
}
