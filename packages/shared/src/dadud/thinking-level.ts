/**
 * Holds the thinking levels as one list, from which the type, the checks and the error text are
 * derived, and turns a level and a model id into a number of tokens. A level added here needs a
 * number in both rows of the budget table, or that table no longer compiles.
 */
export const THINKING_LEVEL_IDS = ['off', 'low', 'medium', 'high', 'xhigh', 'max'] as const
export type ThinkingLevel = (typeof THINKING_LEVEL_IDS)[number]

export const DEFAULT_THINKING_LEVEL: ThinkingLevel = 'medium'

export function isValidThinkingLevel(value: unknown): value is ThinkingLevel {
  return THINKING_LEVEL_IDS.some((level) => level === value)
}

export function checkThinkingLevel(value: unknown): asserts value is ThinkingLevel {
  if (isValidThinkingLevel(value)) return
  const valid = THINKING_LEVEL_IDS.map((level) => `'${level}'`).join(', ')
  throw new Error(`Invalid thinking level: ${String(value)}. Valid values: ${valid}`)
}

export function normalizeThinkingLevel(value: unknown): ThinkingLevel | undefined {
  // Mapped ahead of the check, which would turn the old name into undefined.
  if (value === 'think') return 'medium' // the level's name in older files
  return isValidThinkingLevel(value) ? value : undefined
}

/** How many tokens a model may think. Smaller models take less. */
export const TOKEN_BUDGETS: Record<'haiku' | 'default', Record<ThinkingLevel, number>> = {
  haiku: { off: 0, low: 2000, medium: 4000, high: 6000, xhigh: 7000, max: 8000 },
  default: { off: 0, low: 4000, medium: 10_000, high: 20_000, xhigh: 26_000, max: 32_000 },
}

export function getThinkingTokens(level: ThinkingLevel, modelId: string): number {
  // Letter case is ignored: 'high' gives 6000 for an id that contains "Haiku", and 20,000 for
  // others.
  return TOKEN_BUDGETS[modelId.toLowerCase().includes('haiku') ? 'haiku' : 'default'][level]
}
