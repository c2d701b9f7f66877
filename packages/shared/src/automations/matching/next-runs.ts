import { Cron } from 'croner'
import type { AutomationCondition } from '../automations-schema'
import { evaluateConditions } from './conditions'

/** Of a schedule for each minute, these are the next 16 hours. */
const MAX_LOOKED_AT = 1000

/**
 * When a schedule fires next, and its conditions of time hold. None for one that can't be read. Without a zone, the
 * machine's own counts.
 */
export function computeNextRuns(
  expression: string,
  count = 3,
  timezone?: string,
  from = new Date(),
  conditions: readonly AutomationCondition[] = [],
): Date[] {
  const times = conditions.filter(({ condition }) => condition === 'time')
  const runs: Date[] = []
  try {
    const schedule = new Cron(expression, { mode: '5-part', ...(timezone && { timezone }) })
    let run = schedule.nextRun(from)
    for (let looked = 0; run && runs.length < count && looked < MAX_LOOKED_AT; looked++) {
      if (evaluateConditions(times, { payload: {}, matcherTimezone: timezone, now: run })) runs.push(run)
      run = schedule.nextRun(run)
    }
    return runs
  } catch {
    return []
  }
}
