import type { DateRangeValue } from '@/components/date-picker/date-texts'

const MOST_DAYS = 7
const DAY = 86_400_000

/** What the metrics are shown for. */
export interface TimeRange {
  /** That end now. */
  minutes: number
  /** Holds over the minutes. */
  custom?: DateRangeValue
}

export const TIME_RANGES = [
  { minutes: 30, label: '30分钟' },
  { minutes: 60, label: '1小时' },
  { minutes: 360, label: '6小时' },
]

const dateOf = (text: string) => text.slice(0, 10)

/** The cloud keeps seven days: a longer range begins later, which `adjusted` tells by its dates. */
export function limitRange(range: DateRangeValue): { range: DateRangeValue; adjusted?: [string, string] } {
  // Dates without a time are of no time zone, so that every day has the same length.
  const [start, end] = [Date.parse(dateOf(range.start)), Date.parse(dateOf(range.end))]
  if (end - start <= MOST_DAYS * DAY) return { range }
  const first = new Date(end - MOST_DAYS * DAY).toISOString().slice(0, 10)
  return { range: { start: `${first}T00:00`, end: range.end }, adjusted: [first, dateOf(range.end)] }
}

/** In milliseconds. */
export type TimeSpan = [start: number, end: number]

/** What a range meant when it was asked for. */
export function spanOf({ minutes, custom }: TimeRange, now: number): TimeSpan {
  const minute = 60_000
  return custom ? [Date.parse(custom.start), Date.parse(custom.end) + minute] : [now - minutes * minute, now]
}

/** Without the year. */
export function describeRange({ minutes, custom }: TimeRange): string {
  return custom ? `${custom.start.slice(5, 16)} ~ ${custom.end.slice(5, 16)}` : `(${minutes}min)`
}

/** Also with the day: a page may stay open overnight. */
export function describeMoment(time: number): string {
  const local = new Date(time - new Date(time).getTimezoneOffset() * 60_000).toISOString()
  return `截至 ${local.slice(5, 16).replace('T', ' ')}`
}
