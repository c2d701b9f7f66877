import { createLogger } from '@lumet/core/scoped-logger'
import { Cron } from 'croner'

const log = createLogger('cron-matcher')

const MINUTE_MS = 60_000

/** Whether the expression fires in this minute, or in one since then. Without a zone, the machine's own counts. */
export function matchesCron(expression: string, timezone?: string, since = Date.now()): boolean {
  const beginOfMinute = (time: number): number => Math.floor(time / MINUTE_MS) * MINUTE_MS
  try {
    const schedule = new Cron(expression, { mode: '5-part', ...(timezone && { timezone }) })
    // The next run rather than a match: a time that the change to summer time leaves out has its run later.
    const next = schedule.nextRun(new Date(beginOfMinute(since) - 1000))
    return next !== null && next.getTime() < beginOfMinute(Date.now()) + MINUTE_MS
  } catch (error) {
    log.error('[matchesCron] Error:', error)
    return false
  }
}
