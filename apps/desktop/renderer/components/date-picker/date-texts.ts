import { serverNow } from '@lumet/ui/lib/server-clock'

/** Local times as a form's date field writes them: `2026-08-31T19:30`. */
export interface DateRangeValue {
  start: string
  end: string
}

/** What is missing in the text is the first of its kind; nothing at all means now. */
export function toDate(text: string): Date {
  if (!text) return new Date()
  const [date = '', time = ''] = text.split('T')
  const [year, month = 1, day = 1] = date.split('-').map(Number)
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  return new Date(year!, month - 1, day, hours, minutes)
}

const pad = (value: number) => String(value).padStart(2, '0')

export function fromDate(date: Date): string {
  const day = [date.getFullYear(), pad(date.getMonth() + 1), pad(date.getDate())].join('-')
  return `${day}T${pad(date.getHours())}:${pad(date.getMinutes())}`
}

/** Without the year. */
export function display(text: string): string {
  const match = /^\d{4}-(\d\d-\d\d)T(\d\d:\d\d)$/.exec(text)
  return match ? `${match[1]} ${match[2]}` : text
}

export const toRange = (start: Date, end: Date): DateRangeValue => ({
  start: fromDate(start),
  end: fromDate(end),
})

/** By the server's clock: what is looked into happened there. */
export function lastMinutes(minutes: number): DateRangeValue {
  const now = serverNow()
  return toRange(new Date(now - minutes * 60_000), new Date(now))
}

/** The days, each with the time that its end of the range had. */
export function withDays(value: DateRangeValue, first: Date, last: Date): DateRangeValue {
  const at = (day: Date, time: string) => {
    const { hours, minutes } = timeOf(time)
    return new Date(day.getFullYear(), day.getMonth(), day.getDate(), hours, minutes)
  }
  const [start, end] = [at(first, value.start), at(last, value.end)]
  return start <= end ? toRange(start, end) : toRange(end, start)
}

function timeOf(text: string) {
  const date = toDate(text)
  return { hours: date.getHours(), minutes: date.getMinutes() }
}

interface LocaleOfWeeks extends Intl.Locale {
  weekInfo?: { firstDay: number }
  getWeekInfo?(): { firstDay: number }
}

/** With which day a week begins: 0 is Sunday. Browsers had it under another name before. */
export function getFirstWeekday(locale: string): 0 | 1 | 2 | 3 | 4 | 5 | 6 {
  const known: LocaleOfWeeks = new Intl.Locale(locale)
  const { firstDay } = known.getWeekInfo?.() ?? known.weekInfo ?? { firstDay: 1 }
  return (firstDay % 7) as 0
}
