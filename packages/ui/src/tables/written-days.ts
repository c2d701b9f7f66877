// Days, months and times as people write them in their language, such as 31.12.2025, Dec 31, 2025, Q4 2025 or 3:05 PM.

const DAY = /^(\d\d?)([./-])(\d\d?)\2(\d{4})(?![\d./-])/
/** Some codes have three short parts, too. */
const SHORT_DAY = /^(?=\d\d\.\d\d\.|\d+\/)(\d\d?)([./])(\d\d?)\2(\d\d)$/
const MONTH = /^(0[1-9]|1[0-2])[./]((?:19|20)\d\d)$/
const QUARTER = /^[QT]([1-4])[ /-]?(\d{4})$/
/** Around a new year, the first week comes after the last one. */
const WEEK = /^(?:KW|CW|W|Week )\s?(\d\d?)[ /]+((?:19|20)\d\d)$/i
const HALF_DAY = /(?<![\d:])(\d\d?)(:\d\d(?::\d\d)?)\s?([ap])\.?m\.?$/i

const toDay = (year: string, month: number | string, day: number | string = 1) =>
  [year, ...[month, day].map((part) => String(part).padStart(2, '0'))].join('-')

const LOOKS = [
  { month: 'short' },
  { month: 'long' },
  // Beside a day, some languages write a month otherwise.
  { month: 'short', day: 'numeric' },
  { month: 'long', day: 'numeric' },
] as const

/** By the first word of each of these days, the number of its place. */
function listNames(language: string, looks: readonly Intl.DateTimeFormatOptions[], days: number[]) {
  const names = new Map<string, number>()
  // An Austrian's January has a name of its own, which models don't write.
  const formats = [language, language.split('-')[0]!, 'en'].flatMap((each) =>
    looks.map((look) => new Intl.DateTimeFormat(each, look)),
  )
  for (const format of formats) {
    for (const [i, day] of days.entries()) {
      const words = format
        .format(day)
        .toLowerCase()
        .match(/\p{L}{2,}/gu)
      const name = words?.find((word) => word !== 'de')
      if (name && !names.has(name)) names.set(name, i + 1)
    }
  }
  return names
}

const to24Hours = (_: string, hours: string, rest: string, half: string) =>
  String((Number(hours) % 12) + (/p/i.test(half) ? 12 : 0)).padStart(2, '0') + rest

const FIRSTS_OF_MONTHS = Array.from({ length: 12 }, (_, i) => new Date(2024, i, 1, 12).getTime())
/** From Monday on. */
const DAYS_OF_WEEK = Array.from({ length: 7 }, (_, i) => new Date(2024, 0, i + 1, 12).getTime())

/** With the name of a month, a year, and no more than a day beside them. */
function readNamedMonth(text: string, months: Map<string, number>): string | undefined {
  if (text.length > 40 || !/\p{L}/u.test(text) || !/\d{4}/.test(text)) return undefined
  const words = text
    .toLowerCase()
    .split(/[\s.,/-]+/)
    .filter((word) => word && word !== 'de')
  const month = words.map((word) => months.get(word)).find(Boolean)
  const year = words.find((word) => /^\d{4}$/.test(word))
  const day = words.find((word) => /^\d\d?$/.test(word))
  return month && year && words.length === (day ? 3 : 2) ? toDay(year, month, day) : undefined
}

/** Of those who write English, only some do so. */
const isMonthFirstIn = (language: string) =>
  new Intl.DateTimeFormat(language).formatToParts()[0]?.type === 'month'

/**
 * Gives days of a column as databases write them, and other texts as they are. Which part of a day is its month, and
 * whether May is one, shows only beside the column's other values.
 */
export function createDayReader(texts: readonly string[], language: string): (text: string) => string {
  const months = listNames(language, LOOKS, FIRSTS_OF_MONTHS)
  const weekdays = listNames(language, [{ weekday: 'short' }, { weekday: 'long' }], DAYS_OF_WEEK)
  const nameOf = (text: string) => text.toLowerCase().replace(/\.$/, '')
  const lone = [months, weekdays].find(
    (names) => texts.filter((text) => names.has(nameOf(text))).length > texts.length / 2,
  )
  /** Of Mon, 04/01/2027, the day. */
  const withoutWeekday = (text: string) =>
    text.replace(/^(\p{L}+)[.,]*\s+/u, (start, name: string) =>
      weekdays.has(name.toLowerCase()) ? '' : start,
    )
  const readDay = (text: string) => DAY.exec(text) ?? SHORT_DAY.exec(text)
  const hasOver12 = (place: number) =>
    texts.some((text) => Number(readDay(withoutWeekday(text))?.[place]) > 12)
  const isMonthFirst = hasOver12(3) || (isMonthFirstIn(language) && !hasOver12(1))
  const hasMonths = texts.some((text) => text.startsWith('0') && MONTH.test(text))
  const toPlainDay = (text: string) => {
    const [whole, first = '', sign, second = '', year = ''] = readDay(text) ?? []
    if (!whole) return undefined
    const [day, month] = sign === '/' && isMonthFirst ? [second, first] : [first, second]
    return (
      toDay(year.padStart(4, '20'), month, day) +
      text
        .slice(whole.length)
        .replace(/^,/, '')
        .replace(/^ (?=\d:)/, ' 0')
    )
  }
  const toPlainMonth = (text: string) => {
    const [, month, year = ''] = (hasMonths && MONTH.exec(text)) || []
    if (month) return toDay(year, month)
    const [, week, inYear] = WEEK.exec(text) ?? []
    if (week) return `${inYear}-W${week.padStart(2, '0')}`
    const [, quarter, ofYear = ''] = QUARTER.exec(text) ?? []
    return quarter ? toDay(ofYear, Number(quarter) * 3) : readNamedMonth(text, months)
  }
  return (text) => {
    const place = lone?.get(nameOf(text))
    if (place) return String(place)
    if (!/\d/.test(text)) return text
    const plain = text.replace(HALF_DAY, to24Hours)
    const day = withoutWeekday(plain)
    return toPlainDay(day) ?? toPlainMonth(day) ?? plain
  }
}
