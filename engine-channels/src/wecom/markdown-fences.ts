const FENCE = /```|~~~/g

/** The fence that is open after a token: one of the other kind inside a block is text. */
export function fenceAfter(token: string, openFence: string): string {
  if (token === openFence) return ''
  return !openFence && (token === '```' || token === '~~~') ? token : openFence
}

/** The fence that is open after the line; empty for none. */
export function toggleCodeFenceState(line: string, openFence: string): string {
  return (line.match(FENCE) ?? []).reduce((open, token) => fenceAfter(token, open), openFence)
}

/** Start, and the end after it, of each piece of code in a text. */
export function findCodeRanges(text: string): [start: number, end: number][] {
  const ranges: [number, number][] = []
  const isInside = (position: number) => ranges.some(([start, end]) => position >= start && position < end)
  let openFence = ''
  let openedAt = 0
  for (const { 0: token, index } of text.matchAll(FENCE)) {
    const next = fenceAfter(token, openFence)
    if (next && !openFence) openedAt = index
    if (!next) ranges.push([openedAt, index + token.length])
    openFence = next
  }
  if (openFence) ranges.push([openedAt, text.length])
  // Spans first, then indented lines.
  for (const pattern of [/(`+)[^`\n]+\1/g, /^(?: {4}|\t).*$/gm]) {
    const found = [...text.matchAll(pattern)].filter(({ index }) => !isInside(index))
    for (const { 0: code, index } of found) ranges.push([index, index + code.length])
  }
  return ranges
}
