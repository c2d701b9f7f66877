export const THINKING_LEVEL_IDS = ['off', 'low', 'medium', 'high', 'xhigh', 'max'] as const
export type ThinkingLevel = (typeof THINKING_LEVEL_IDS)[number]

export const DEFAULT_THINKING_LEVEL: ThinkingLevel = 'medium'

export function normalizeThinkingLevel(value: unknown): ThinkingLevel | undefined {
  if (value === 'think') return 'medium' // the level's name in older files
  return THINKING_LEVEL_IDS.find((level) => level === value)
}
