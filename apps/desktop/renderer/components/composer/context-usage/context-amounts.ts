/**
 * Turns token counts into a percentage and into short texts: 1250 becomes "1.3k", 10,500 becomes
 * "11k".
 */
export function formatTokenCount(tokens: number): string {
  if (tokens >= 1_000_000) return `${(tokens / 1_000_000).toFixed(1)}M`
  if (tokens >= 1000) return `${(tokens / 1000).toFixed(tokens < 10_000 ? 1 : 0)}k`
  return String(Math.round(tokens))
}

export const formatUsagePercent = (percent: number) =>
  Number.isInteger(percent) ? String(percent) : percent.toFixed(1)

export interface ContextAmounts {
  usedTokens: number
  totalTokens?: number
  /** As the agent reports it. */
  usagePercent?: number
}

/** From 0 to 100; undefined when nobody knows how large the context is. */
export function getUsagePercent({
  usedTokens,
  totalTokens,
  usagePercent,
}: ContextAmounts): number | undefined {
  // A reported percentage wins, even 0. A total of 0 counts as unknown, so nothing is divided by
  // it.
  const percent = usagePercent ?? (totalTokens ? Math.round((usedTokens / totalTokens) * 100) : undefined)
  return percent === undefined ? undefined : Math.max(0, Math.min(percent, 100))
}
