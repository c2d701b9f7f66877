import { Cron } from 'croner'
import type { AutomationCondition, TimeCondition } from '../automations-schema'
import { evaluateConditions } from './conditions'

/** Conditions that hold somewhere in a week do so much sooner, also on a leap day. */
const MAX_LOOKED_AT = 200

/**
 * When a schedule fires next, and its conditions hold. None for one that can't be read. Without a zone, the machine's own
 * counts.
 */
export function computeNextRuns(
  expression: string,
  count = 3,
  timezone?: string,
  from = new Date(),
  conditions: readonly AutomationCondition[] = [],
): Date[] {
  const runs: Date[] = []
  try {
    const schedule = readCron(expression, timezone)
    const changes = listChanges(conditions, timezone)
    let run = schedule.nextRun(from)
    for (let looked = 0; run && runs.length < count && looked < MAX_LOOKED_AT; looked++) {
      // A schedule's event tells nothing that a condition of state could ask for.
      if (evaluateConditions(conditions, { payload: {}, matcherTimezone: timezone, now: run })) {
        runs.push(run)
        run = schedule.nextRun(run)
      } else {
        // Nothing between here and there would answer otherwise.
        const change = Math.min(...changes.map((each) => each.nextRun(run)!.getTime()))
        run = Number.isFinite(change) ? schedule.nextRun(new Date(change - 1)) : null
      }
    }
    return runs
  } catch {
    return []
  }
}

const readCron = (expression: string, timezone?: string): Cron =>
  new Cron(expression, { mode: '5-part', ...(timezone && { timezone }) })

/** The times of day at which the answer of conditions may change, however they are put together. */
function listChanges(conditions: readonly AutomationCondition[], timezone?: string): Cron[] {
  return findTimes(conditions).flatMap(({ after, before, timezone: own }) =>
    ['00:00', after, before].flatMap((time) => {
      const [hour, minute] = time?.split(':') ?? []
      return minute ? [readCron(`${minute} ${hour} * * *`, own || timezone)] : []
    }),
  )
}

function findTimes(conditions: readonly AutomationCondition[]): TimeCondition[] {
  return conditions.flatMap((condition) => {
    if (condition.condition === 'time') return [condition]
    return condition.condition === 'state' ? [] : findTimes(condition.conditions)
  })
}
