/*
 * Puts a five-field cron expression into a translated phrase. It goes from the most general
 * pattern to the most special, and each step relies on those before it having returned.
 */
import { i18n } from '@lumet/shared/i18n/setup'

/**
 * Only plain digits; ranges, lists, steps and letters such as L fail.
 */
const NUMBER = /^\d+$/

const DAYS = {
  '*': 'automations.cronDaily',
  '1-5': 'automations.cronWeekdays',
  '0,6': 'automations.cronWeekends',
} as const

/** A schedule in words; one that no phrase tells whole stays as it is. */
export function describeCron(expression: string): string {
  const fields = expression.trim().split(/\s+/)
  if (fields.length !== 5) return i18n.t('automations.cronInvalid')
  const [minute, hour, day, month, weekday] = fields as [string, string, string, string, string]
  const isAny = (...parts: string[]) => parts.every((part) => part === '*')
  if (isAny(...fields)) return i18n.t('automations.cronMinute')
  if (isAny(hour, day, month, weekday)) {
    // Only a step that divides 60 keeps even gaps: 15 gives 0, 45 leaves 15. A step of 0 gives NaN
    // and fails too.
    const step = /^\*\/(\d+)$/.exec(minute)?.[1]
    // Each hour begins anew.
    if (step && 60 % Number(step) === 0) return i18n.t('automations.cronMinutes', { step })
    return NUMBER.test(minute)
      ? i18n.t('automations.cronHour', { minute: minute.padStart(2, '0') })
      : expression
  }
  if (!NUMBER.test(minute) || !NUMBER.test(hour) || month !== '*') return expression
  const time = `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`
  if (day !== '*') {
    // No phrase names both a day of the month and a weekday.
    const isDay = NUMBER.test(day) && weekday === '*'
    return isDay ? i18n.t('automations.cronMonthly', { day, time }) : expression
  }
  // Compared as written: "6,0" is not found and gets the general weekday phrase.
  return Object.hasOwn(DAYS, weekday)
    ? i18n.t(DAYS[weekday as keyof typeof DAYS], { time })
    : i18n.t('automations.cronWeekday', { weekday, time })
}
