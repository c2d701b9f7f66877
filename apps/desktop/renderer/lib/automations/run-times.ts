import { i18n } from '@lumet/shared/i18n/setup'

const MINUTE = 60_000

/** How long ago an automation ran. */
export function formatShortRelativeTime(time: number, now = Date.now()): string {
  const minutes = Math.floor((now - time) / MINUTE)
  if (minutes < 1) return i18n.t('common.justNow')
  if (minutes < 60) return i18n.t('automations.ago.minutes', { count: minutes })
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return i18n.t('automations.ago.hours', { count: hours })
  return i18n.t('automations.ago.days', { count: Math.floor(hours / 24) })
}

/** By the clock of the schedule's zone. All tell their year if not all are in the same one. */
export function formatRuns(
  runs: Date[],
  timeZone?: string,
  weekday?: Intl.DateTimeFormatOptions['weekday'],
): string[] {
  const format = (run: Date, options: Intl.DateTimeFormatOptions) =>
    run.toLocaleString(i18n.language, { timeZone, ...options })
  const years = new Set(runs.map((run) => format(run, { year: 'numeric' })))
  const year = years.size > 1 ? 'numeric' : undefined
  return runs.map((run) => {
    const date = format(run, { weekday, month: 'short', day: 'numeric', year })
    return `${date} ${format(run, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })}`
  })
}
