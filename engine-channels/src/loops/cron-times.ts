import { Cron } from 'croner'

function parse(expression: string): Cron {
  // The library also takes dates and words such as "@daily".
  if (expression.trim().split(/\s+/).length !== 5) throw new Error('expected five fields')
  return new Cron(expression, { mode: '5-part' })
}

/** The first time after the given one at which a five-field expression fires, in local time; none for one that never does. */
export function nextFireTime(expression: string, after: Date): Date | undefined {
  return parse(expression).nextRun(after) ?? undefined
}

/** The last time at which it fired before the given one. */
export function lastFireTime(expression: string, before: Date): Date | undefined {
  return parse(expression).previousRuns(1, before)[0]
}

export function validateCron(expression: string): void {
  if (!nextFireTime(expression, new Date())) throw new Error('it never fires')
}
