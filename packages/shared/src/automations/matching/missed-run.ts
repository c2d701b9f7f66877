import { Cron } from 'croner'
import type { AutomationMatcher } from '../automations-schema'
import { evaluateConditions } from './conditions'

/** Of a schedule for each minute, these are the last 16 hours. */
const MAX_LOOKED_AT = 1000

/** When a schedule should last have run between two times. */
export function findMissedRun(
  { enabled, cron, timezone, conditions = [] }: AutomationMatcher,
  since: number,
  until: number,
): number | undefined {
  if (enabled === false || !cron) return undefined
  try {
    const schedule = new Cron(cron, { mode: '5-part', ...(timezone && { timezone }) })
    let [run] = schedule.previousRuns(1, new Date(until))
    for (let count = 0; run && run.getTime() >= since && count < MAX_LOOKED_AT; count++) {
      const context = { payload: {}, matcherTimezone: timezone, now: run }
      if (evaluateConditions(conditions, context)) return run.getTime()
      run = schedule.previousRuns(1, run)[0]
    }
  } catch {
    // No schedule, or a zone that this machine doesn't know.
  }
  return undefined
}
