import { createLogger } from '@lumet/core/scoped-logger'
import { Cron } from 'croner'

const log = createLogger('cron-matcher')

/** Whether the expression fires in the minute of that time. Without a zone, the machine's own counts. */
export function matchesCron(expression: string, timezone?: string, now = new Date()): boolean {
  try {
    const minute = Math.floor(now.getTime() / 60_000) * 60_000
    const schedule = new Cron(expression, { mode: '5-part', ...(timezone && { timezone }) })
    // The next run rather than a match: a time that the change to summer time leaves out has its run later.
    const next = schedule.nextRun(new Date(minute - 1000))
    return next !== null && next.getTime() >= minute && next.getTime() < minute + 60_000
  } catch (error) {
    log.error('[matchesCron] Error:', error)
    return false
  }
}
