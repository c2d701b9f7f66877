/** Of the texts that are searched. */
const LENGTH = 200
/** In how many ways a text may be divided among the pattern's parts: those of three parts that come any number of times. */
const MAX_WAYS = 12 * LENGTH ** 3

/** An escaped character, a class of characters, a bracket or any other character, and how often it comes. */
const PIECE = /(\\.|\[(?:\\.|[^\]\\])*\]|\(\?(?:[:=!]|<[=!]|<\w+>)|[^])([*+?]|\{\d+(?:,\d*)?\})?\??/gy

/**
 * Whether a pattern is soon done with any short text: nothing can stop a page in the middle of a match. What could match
 * in several ways multiplies with each repetition, and with whatever else does.
 */
export function isQuickPattern(source: string): boolean {
  const groups = [{ ways: 1, waysBefore: 0 }]
  for (const [, piece = '', times = ''] of source.matchAll(PIECE)) {
    if (piece.startsWith('(')) {
      groups.push({ ways: 1, waysBefore: 0 })
      continue
    }
    const inner = piece === ')' && groups.length > 1 ? groups.pop()! : { ways: 1, waysBefore: 0 }
    const outer = groups.at(-1)!
    if (piece === '|') {
      outer.waysBefore += outer.ways
      outer.ways = 1
    } else outer.ways *= countWays(inner.ways + inner.waysBefore, times)
  }
  return groups.reduce((sum, { ways, waysBefore }) => sum + ways + waysBefore, 0) <= MAX_WAYS
}

function countWays(once: number, times: string): number {
  if (times === '') return once
  if (times === '?') return once + 1
  const [least = 0, most = least] = times.startsWith('{') ? times.slice(1, -1).split(',').map(Number) : [0, 0]
  const isEndless = !times.startsWith('{') || times.endsWith(',}')
  if (isEndless) return once > 1 ? Infinity : LENGTH
  return once ** most * (Math.min(most, LENGTH) - Math.min(least, LENGTH) + 1)
}
