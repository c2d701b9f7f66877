/** With more of them, even a short text can be divided among them in too many ways. */
const MAX_REPEATS = 3
const MAX_VARIANTS = 10

/** An escaped character, a class of characters, a bracket or any other character, and how often it comes. */
const PIECE = /(\\.|\[(?:\\.|[^\]\\])*\]|\(\?(?:[:=!]|<[=!]|<\w+>)|[^])([*+?]|\{\d+(?:,\d*)?\})?\??/gy

interface Group {
  /** Something in it comes any number of times, or in several ways. */
  repeats: boolean
  varies: boolean
}

/**
 * Whether a pattern is soon done with any short text: nothing can stop a page in the middle of a match. Refuses what
 * repeats within a repeated group, where the time doubles with each character.
 */
export function isQuickPattern(source: string): boolean {
  const groups: Group[] = [{ repeats: false, varies: false }]
  let [repeats, variants] = [0, 0]
  for (const [, piece = '', times = ''] of source.matchAll(PIECE)) {
    const isOpening = piece.startsWith('(')
    if (isOpening) {
      groups.push({ repeats: false, varies: false })
      continue
    }
    const inner = piece === ')' && groups.length > 1 ? groups.pop()! : { repeats: false, varies: false }
    const outer = groups.at(-1)!
    const [least = '', most = least] = /^\{(\d+)(?:,(\d*))?\}$/.exec(times)?.slice(1) ?? []
    const spread = times.startsWith('{') ? (most === '' ? Infinity : Number(most) - Number(least)) : 0
    const isRepeated = times === '*' || times === '+' || spread > MAX_VARIANTS
    if (isRepeated ? inner.repeats || inner.varies : inner.repeats && times.startsWith('{')) return false
    if (inner.varies && Number(most || 0) > MAX_VARIANTS) return false
    const isVaried = piece === '|' || times === '?' || spread > 0
    if (isRepeated) repeats++
    else if (isVaried) variants++
    outer.repeats ||= isRepeated || inner.repeats
    outer.varies ||= isVaried || inner.varies
  }
  return repeats <= MAX_REPEATS && variants <= MAX_VARIANTS
}
