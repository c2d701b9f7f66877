import { ExactNumber } from '@lumet/core/exact-json'
import { readWrittenFigure, type DecimalSign } from './written-figures'

// What figures and times are worth, however databases, scripts and people write them.

export const PLAIN_NUMBER = /^-?\d+(\.\d+)?$/
const ENDLESS = /^-?[Ii]nfinity$/

/** Databases give numbers that are too long for a page as text. */
export function asNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return value
  if (value instanceof ExactNumber) return Number(value.text)
  const isNumber = typeof value === 'string' && (PLAIN_NUMBER.test(value) || ENDLESS.test(value))
  return isNumber ? Number(value.replace('infinity', 'Infinity')) : undefined
}

/** Of a time such as 02:30:00.25, a longer one with a sign, or an offset such as -0130. */
function toSeconds(clock: string): number {
  const [hours = 0, minutes = 0, seconds = 0] = clock
    .replace(/^([+-]\d\d)(\d\d)$/, '$1:$2')
    .replace(/^[+-]/, '')
    .replace(',', '.')
    .split(':')
    .map(Number)
  const total = (hours * 60 + minutes) * 60 + seconds
  return clock.startsWith('-') ? -total : total
}

const DAYS = { year: 360, mon: 30, day: 1 }
const SPAN = /^([+-]?\d+ (year|mon|day)s?( |$))*(?<clock>[+-]?\d+:\d\d:\d\d(\.\d+)?)?$/

/** In seconds, of a span as databases write it, such as 1 day 02:30:00. */
function readSpan(text: string): number | undefined {
  const span = text && SPAN.exec(text)
  if (!span) return undefined
  const parts = [...text.matchAll(/([+-]?\d+) (year|mon|day)/g)]
  const days = parts.reduce(
    (sum, [, count, unit]) => sum + Number(count) * DAYS[unit as keyof typeof DAYS],
    0,
  )
  return days * 86_400 + toSeconds(span.groups?.clock ?? '')
}

/** As databases and scripts write a day or a moment, such as 2024-10-27 02:30:00.25+01. Instruments also write 2024/10/27 02:30:00,25. */
const MOMENT =
  /^(?<year>\d{4,6})[-/](?<month>\d\d)[-/](?<day>\d\d)([ T](?<clock>\d\d:\d\d(:\d\d([.,]\d+)?)?)(Z|(?<offset>[+-]\d\d(:?\d\d(:\d\d)?)?))?)?(?<era> BC)?$/

/** In seconds. The same time of day comes twice where summer time ends, and .5 is more than .25. */
export function readMoment(text: string): number | undefined {
  const parts = MOMENT.exec(text)?.groups
  if (!parts) return undefined
  const { year, month, day, clock = '', offset = '', era } = parts
  const start = new Date(0).setUTCFullYear(
    era ? 1 - Number(year) : Number(year),
    Number(month) - 1,
    Number(day),
  )
  // Databases go on for longer than programs count.
  if (Number.isNaN(start)) return (Number(year) - 1970) * 31_556_952
  return start / 1000 + toSeconds(clock) - toSeconds(offset)
}

/** What a value is ordered by, when that is no text. */
export function sizeOf(value: unknown, decimal: DecimalSign = '.'): number | undefined {
  const number = decimal === ',' && typeof value === 'string' ? undefined : asNumber(value)
  if (number !== undefined || typeof value !== 'string') return number
  return readWrittenFigure(value, decimal) ?? readSpan(value) ?? readMoment(value)
}
