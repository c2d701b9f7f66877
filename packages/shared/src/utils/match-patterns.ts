import { createContext, Script, type Context } from 'node:vm'

/** People write the patterns, also strangers, and some patterns take years on a long text. */
const PATTERN_TIME_LIMIT_MS = 100
const TIME_LIMIT_MS = 300

const NEVER = /(?!)/

// Only a script with a time limit can be stopped in the middle of a match.
const scan = new Script(`
  for (; found.length < texts.length; at = 0) {
    while (at < patterns.length && !patterns[at].test(texts[found.length])) at++
    found.push(at < patterns.length)
  }`)
let scanContext: Context | undefined

/** Without a repeat, or with a single one outside of any group, there is nothing to try again and again. */
function isQuick({ source }: RegExp): boolean {
  const repeats = source.match(/[*+?{]/g)?.length ?? 0
  return repeats === 0 || (repeats === 1 && !source.includes('('))
}

/** For each text whether a pattern is found in it. What takes too long is not found. */
export function matchPatterns(patterns: readonly RegExp[], texts: readonly string[]): boolean[] {
  // The time limit costs more than most matches.
  if (patterns.every(isQuick)) return texts.map((text) => patterns.some((pattern) => pattern.test(text)))
  const state = { patterns: [...patterns], texts, at: 0, found: [] as boolean[] }
  scanContext ??= createContext({})
  const deadline = performance.now() + TIME_LIMIT_MS
  try {
    Object.assign(scanContext, state)
    while (state.found.length < texts.length) {
      const time = Math.min(PATTERN_TIME_LIMIT_MS, deadline - performance.now())
      if (time < 1) break
      try {
        scan.runInContext(scanContext, { timeout: Math.ceil(time) })
      } catch {
        const slow = Number(scanContext.at)
        console.warn(`A pattern takes too long and is left out: ${state.patterns[slow]?.source}`)
        state.patterns[slow] = NEVER
      }
    }
  } finally {
    Object.assign(scanContext, { patterns: undefined, texts: undefined, found: undefined })
  }
  return texts.map((_text, index) => state.found[index] ?? false)
}

export function matchesAny(patterns: readonly RegExp[], text: string): boolean {
  return patterns.length > 0 && matchPatterns(patterns, [text])[0]!
}
