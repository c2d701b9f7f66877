import { i18n } from '@lumet/shared/i18n/setup'

const MINUTE = 60_000
const HOUR = 60
const DAY = 24 * HOUR

/** How long ago it was, in the shortest words: "5m". */
export function formatSessionRelativeTime(time: number, now = Date.now()): string {
  if (now - time < MINUTE) return i18n.t('common.justNow')
  const minutes = Math.floor((now - time) / MINUTE)
  if (minutes < HOUR) return say('minutes', minutes)
  if (minutes < DAY) return say('hours', minutes / HOUR)
  // A day counts as one also when the clock was changed in it.
  const shift = new Date(now).getTimezoneOffset() - new Date(time).getTimezoneOffset()
  const days = Math.max(1, Math.floor((minutes - shift) / DAY))
  if (days < 30) return say('days', days)
  const months = Math.floor(days / 30)
  return days < 365 && months < 12 ? say('months', months) : say('years', Math.max(1, days / 365))
}

const say = (unit: string, count: number) => i18n.t(`time.compact.${unit}`, { count: Math.floor(count) })
