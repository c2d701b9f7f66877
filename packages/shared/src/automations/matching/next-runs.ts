import { Cron } from 'croner'

/** When a schedule fires next. None for one that can't be read. Without a zone, the machine's own counts. */
export function computeNextRuns(expression: string, count = 3, timezone?: string, from = new Date()): Date[] {
  try {
    return new Cron(expression, { mode: '5-part', ...(timezone && { timezone }) }).nextRuns(count, from)
  } catch {
    return []
  }
}
