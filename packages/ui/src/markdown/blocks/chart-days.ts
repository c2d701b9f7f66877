import { isRecord } from '@lumet/core/is-record'
import { time } from 'echarts'
import { isWithinDay } from './chart-clock'
import { pointsOf, type Part } from './chart-parts'
import { momentOf } from './chart-times'

const DAY_MS = 86_400_000

const momentsIn = (series: unknown): Date[] =>
  pointsOf(series)
    .map((point) => new Date(momentOf(point)))
    .filter((moment) => !isNaN(+moment))

/** Between bars of months, the chart would name days, and leave out the months for them. */
function findLeastStep(moments: Date[]): number {
  if (moments.length === 0 || moments.some(isWithinDay)) return 0
  if (moments.some((moment) => moment.getDate() > 1)) return DAY_MS
  return moments.some((moment) => moment.getMonth() > 0) ? 28 * DAY_MS : 365 * DAY_MS
}

/** Such as Mondays or the last days of months. Where there are many weeks, their months tell more. */
function areApart(days: number[]): boolean {
  const least = (days.length > 16 ? 27 : 1.5) * DAY_MS
  return days.every((day, i) => i === 0 || day - days[i - 1]! > least)
}

/**
 * What is told of a point names no more than its day, month or year either. Where others have a time, so has it: left to
 * itself, the chart would tell only the day of a quarter of an hour in a long row, as if its value were the day's.
 */
function pointAt(step: number, moments: Date[], isUTC: boolean): Part {
  const apart = moments.map((moment, i) => Math.abs(+moment - +moments[Math.max(0, i - 1)]!))
  const hasParts = apart.some((ms) => ms > 0 && ms < 1000)
  const seconds = hasParts ? ':{ss}.{SSS}' : moments.some((moment) => moment.getSeconds()) ? ':{ss}' : ''
  const day = step < 28 * DAY_MS ? '{yyyy}-{MM}-{dd}' : step < 365 * DAY_MS ? '{yyyy}-{MM}' : '{yyyy}'
  const form = step === 0 ? `${day} {HH}:{mm}${seconds}` : day
  return { label: { formatter: ({ value }: { value: number }) => time.format(value, form, isUTC) } }
}

/** In most countries, 10-03 would be the tenth of March, and Oct 22 a month of 2022. */
function formOfDays(language: string): string {
  const parts = new Intl.DateTimeFormat(language, { month: 'short', day: 'numeric' }).formatToParts(0)
  const month = parts.some(({ type, value }) => type === 'month' && Number(value)) ? '{M}' : '{MMM}'
  return parts.map(({ type, value }) => ({ day: '{d}', month })[type as string] ?? value).join('')
}

/** Left to itself, the chart names a day by its number alone, and within a month nobody knows of which. */
export function nameDays(axis: unknown, { series, useUTC }: Part, language: string): unknown {
  if (Array.isArray(axis)) return axis.map((each) => nameDays(each, { series, useUTC }, language))
  if (!isRecord(axis) || axis.type !== 'time') return axis
  const moments = momentsIn(series)
  const minInterval = useUTC ? 0 : findLeastStep(moments)
  const axisPointer = axis.axisPointer ?? pointAt(minInterval, moments, useUTC === true)
  const days = [...new Set(moments.map(Number))].toSorted((a, b) => a - b)
  if (minInterval === DAY_MS && areApart(days)) {
    // Other days would stand below them, and 2027 below the last of 2026.
    const ticks = { customValues: days }
    const own = axis.axisLabel as Part | undefined
    // Forms for years, months and days would name each of them by its day alone.
    const formatter = typeof own?.formatter === 'string' ? own.formatter : `${formOfDays(language)}\n{yyyy}`
    const axisLabel = { ...own, ...ticks, formatter }
    return { ...axis, axisPointer, axisTick: { ...(axis.axisTick as Part), ...ticks }, axisLabel }
  }
  const axisLabel = { formatter: { day: formOfDays(language) }, ...(axis.axisLabel as Part) }
  return { minInterval, ...axis, axisPointer, axisLabel }
}

/** The chart's own names of months and days of the week are English. */
export function timeNames(language: string) {
  const names = (dates: number[], form: Intl.DateTimeFormatOptions) =>
    dates.map((date) => new Intl.DateTimeFormat(language, { ...form, timeZone: 'UTC' }).format(date))
  const months = Array.from({ length: 12 }, (_, i) => Date.UTC(2023, i))
  // From Sunday on.
  const days = Array.from({ length: 7 }, (_, i) => Date.UTC(2023, 0, i + 1))
  return {
    month: names(months, { month: 'long' }),
    monthAbbr: names(months, { month: 'short' }),
    dayOfWeek: names(days, { weekday: 'long' }),
    dayOfWeekAbbr: names(days, { weekday: 'short' }),
  }
}
