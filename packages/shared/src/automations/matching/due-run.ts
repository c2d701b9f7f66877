import { createLogger } from '@lumet/core/scoped-logger'
import { Cron } from 'croner'
import type { AutomationEventPayload } from '../automation-events'
import type { AutomationMatcher } from '../automations-schema'
import { evaluateConditions } from './conditions'

const log = createLogger('due-run')

/** Of a schedule for each minute, these are the last 16 hours. */
const MAX_LOOKED_AT = 1000

/**
 * When a schedule was last due from one time on and before another, by its conditions as they were then. Without a zone,
 * the machine's own counts. A time that the change to summer time leaves out comes a little later.
 */
export function findDueRun(
  { enabled, cron, timezone, conditions = [] }: AutomationMatcher,
  since: number,
  until: number,
  payload: object = {},
): number | undefined {
  if (enabled === false || !cron) return undefined
  try {
    const schedule = new Cron(cron, { mode: '5-part', ...(timezone && { timezone }) })
    let [run] = schedule.previousRuns(1, new Date(until))
    for (let count = 0; run && run.getTime() >= since && count < MAX_LOOKED_AT; count++) {
      if (evaluateConditions(conditions, { payload, matcherTimezone: timezone, now: run }))
        return run.getTime()
      run = schedule.previousRuns(1, run)[0]
    }
  } catch (error) {
    log.error(`The schedule ${cron} can't be read:`, error)
  }
  return undefined
}

/**
 * The event at the time when the automation was due. One that is made up for may come on the next day, and a report would
 * ask about that.
 */
export function whenDue(matcher: AutomationMatcher, payload: AutomationEventPayload): AutomationEventPayload {
  const { since, timestamp } = payload
  const due = since === undefined ? undefined : findDueRun(matcher, since, timestamp, payload)
  return due === undefined ? payload : { ...payload, timestamp: due, utcTime: new Date(due).toISOString() }
}
