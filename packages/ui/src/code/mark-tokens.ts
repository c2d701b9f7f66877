/*
 * Splits a line's tokens at the edges of character ranges and flags the pieces inside one.
 */
import type { CodeToken } from './code-chunks'

export interface MarkedToken extends CodeToken {
  isMarked?: boolean
}

/** Cuts the tokens of a line so that the given ranges can be drawn apart. */
export function markTokens(tokens: CodeToken[], ranges: [from: number, to: number][] = []): MarkedToken[] {
  if (ranges.length === 0) return tokens
  const marked: MarkedToken[] = []
  let start = 0
  for (const token of tokens) {
    const end = start + token.text.length
    // The cuts aren't sorted, so ranges must ascend without overlap. "const" at 0 with [2, 4]
    // gives cuts 2, 4, 5: "co", marked "ns", "t".
    const cuts = ranges
      .flat()
      .filter((cut) => cut > start && cut < end)
      .concat(end)
    let from = start
    for (const to of cuts) {
      const isMarked = ranges.some(([first, last]) => from >= first && to <= last)
      marked.push({ ...token, text: token.text.slice(from - start, to - start), isMarked })
      from = to
    }
    start = end
  }
  return marked
}
