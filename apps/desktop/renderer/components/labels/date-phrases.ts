import { parseDate } from 'chrono-node/en'
import { hans } from 'chrono-node/zh'

const pad = (number: number) => String(number).padStart(2, '0')

/** As labels store days: `2026-01-30`. */
export const toStoredDay = (date: Date): string =>
  [date.getFullYear(), pad(date.getMonth() + 1), pad(date.getDate())].join('-')

/** Undefined for any other text, also for a day with a time. */
export function fromStoredDay(text: string): Date | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? []
  return year ? new Date(Number(year), Number(month) - 1, Number(day)) : undefined
}

/** A Chinese week begins on Monday, and "下下周" is the one after the next; the parser knows neither. */
function readChineseWeekday(phrase: string, now: Date): Date | undefined {
  const [, week = '', day] = /^([这本]|上+|下+)?个?(?:周|星期|礼拜)([一二三四五六日天])$/.exec(phrase) ?? []
  if (!day) return undefined
  const days = '一二三四五六日'.indexOf(day.replace('天', '日')) - ((now.getDay() + 6) % 7)
  const weeks = week.startsWith('上') ? -week.length : week.startsWith('下') ? week.length : 0
  // Without a word for the week, the next such day is meant.
  const isOver = !week && days < 0
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days + 7 * (isOver ? 1 : weeks))
}

/** The parser passes over these. */
const YEARS: Record<string, number> = { 去年: -1, 今年: 0, 明年: 1, 后年: 2 }

/** Reads English and Chinese, "next friday" or "1月30日"; undefined when it names no date. */
export function readDatePhrase(text: string, now = new Date()): Date | undefined {
  const phrase = text
    .normalize('NFKC')
    .trim()
    // With points, the day comes first; the parser takes 01.12. for January.
    .replace(/^(\d\d?)\.\s?(\d\d?)\.\s?(\d{4})$/, '$3-$2-$1')
    .replace(/^[去今明后]年(?=.)/, (year) => `${now.getFullYear() + YEARS[year]!}年`)
  return readChineseWeekday(phrase, now) ?? parseDate(phrase, now) ?? hans.parseDate(phrase, now) ?? undefined
}

const LONG = new Intl.DateTimeFormat('en-US', { month: 'long', day: 'numeric', year: 'numeric' })
const SHORT = new Intl.DateTimeFormat('en-US', {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  year: 'numeric',
})

/** What can be read again as a phrase. */
export const writeDay = (date: Date): string => LONG.format(date)
export const describeDay = (date: Date): string => SHORT.format(date)
