import { isRecord } from '@lumet/core/is-record'
import { time } from 'echarts'
import { pointsOf, type Part, valueOf } from './chart-parts'

/** As databases and logs write a moment: 2024-10-27 02:30:00.5+02. */
const WRITTEN =
  /^(\d{4}[-/]\d\d[-/]\d\d)(?:[ T](\d\d:\d\d)(?::(\d\d)(?:[.,](\d+))?)?(?:(Z)|([+-]\d\d)(?::?(\d\d))?)?)?$/

/** A day or month as databases cut it out of moments: it is the same one for readers in other time zones. */
const DAY = /^(\d{4}-\d\d-\d\d)[ T]00:00(:00(\.0+)?)?(Z|[+-]\d\d(:?\d\d)?)?$/
const MOMENT = /^\d{4}[-/]\d\d[-/]\d\d[ T]\d\d:\d\d/

/** Says what a text in a point or a mark tells the chart. */
type Read = (text: string) => string

const readDay: Read = (text) => text.replace(DAY, '$1')

const MINUTE_MS = 60_000
const DAY_MS = 86_400_000

/** By how many minutes the clock is ahead of UTC by which a moment is written, if it says so. */
function offsetOf(text: string): number | undefined {
  const [, , , , , utc, hours, minutes = '0'] = WRITTEN.exec(text) ?? []
  if (utc) return 0
  return hours ? Number(hours) * 60 + Number(hours[0] + minutes) : undefined
}

/**
 * As the chart reads it: it would take .5 for five milliseconds, and half an hour of an offset for none. With a clock, as
 * this one tells the moment: the chart then counts as in UTC.
 */
function writeMoment(text: string, clock?: number): string {
  const [, day, minute, second = '00', part = '', utc, hours, minutes = '00'] = WRITTEN.exec(text) ?? []
  const isTold = clock !== undefined
  if (!day || !(minute || isTold)) return text
  const offset = utc ?? (hours && `${hours}:${minutes}`)
  const moment = `${day.replaceAll('/', '-')}T${minute ?? '00:00'}:${second}.${part.slice(0, 3).padEnd(3, '0')}`
  const read = new Date(moment + (offset ?? (isTold ? 'Z' : '')))
  if (!(offset || isTold) || isNaN(+read)) return moment
  return new Date(+read + (offset && isTold ? clock * MINUTE_MS : 0)).toISOString()
}

const isWithinDay = (moment: Date) => moment.getHours() + moment.getMinutes() + moment.getSeconds() > 0

/**
 * The clock by which a chart tells its moments, in minutes ahead of UTC, or none for the reader's own. It is that by which
 * they are written, so that a table beside the chart and the text around it name the same hours. Those without an offset
 * may come from a clock that knows no summer time: by the reader's own, an hour of a night in spring would lie upon the
 * next one, and in autumn one would seem to be missing.
 */
function findClock(places: unknown[]): number | undefined {
  if (!places.every((place) => typeof place === 'string' && WRITTEN.test(place))) return undefined
  const told = (places as string[]).filter((place) => offsetOf(place) !== undefined)
  if (told.length === 0) return 0
  const offsets = told.map(offsetOf)
  const moments = told.map((place) => new Date(writeMoment(place)))
  const areReaders = moments.every((moment, i) => -moment.getTimezoneOffset() === offsets[i])
  // Beside moments of a database, those without an offset were turned to the reader's clock by a query.
  if (areReaders || told.length < places.length) return undefined
  // A database in UTC writes a day of the reader's as 22:00 of the day before.
  if (!moments.some(isWithinDay)) return undefined
  return new Set(offsets).size === 1 ? offsets[0] : 0
}

/** Who reads an hour of another clock than the own one must know it. */
function nameClock(axis: unknown, clock: number): unknown {
  if (Array.isArray(axis)) return axis.map((each) => nameClock(each, clock))
  if (!isRecord(axis)) return axis
  const ahead = new Date(Math.abs(clock) * MINUTE_MS).toISOString().slice(11, 16)
  const name = clock === 0 ? 'UTC' : `UTC${clock < 0 ? '−' : '+'}${ahead}`
  const own = typeof axis.name === 'string' ? axis.name : ''
  const names = own.includes(name) ? [own] : [own, name]
  // At its end, the name would seem to be the unit of a second axis.
  return { nameLocation: 'middle', nameGap: 28, ...axis, name: names.filter(Boolean).join(' · ') }
}

/** All texts in points or rows, however these are written. */
const textsIn = (part: unknown): string[] =>
  typeof part === 'string' ? [part] : part instanceof Object ? Object.values(part).flatMap(textsIn) : []

function readCells(part: unknown, read: Read): unknown {
  if (typeof part === 'string') return read(part)
  if (Array.isArray(part)) return part.map((each) => readCells(each, read))
  if (!isRecord(part)) return part
  return Object.fromEntries(Object.entries(part).map(([key, value]) => [key, readCells(value, read)]))
}

/** Where marks stand, and where an axis or its slider begins and ends. */
const PLACES = new Set(['coord', 'endValue', 'max', 'min', 'startValue', 'xAxis'])

function readPlaces(part: unknown, read: Read): unknown {
  if (Array.isArray(part)) return part.map((each) => readPlaces(each, read))
  if (!isRecord(part)) return part
  const entries = Object.entries(part).map(([key, value]) => [
    key,
    PLACES.has(key) ? readCells(value, read) : readPlaces(value, read),
  ])
  return Object.fromEntries(entries) as Part
}

/** A line at a moment goes on telling it as it was written. */
function nameLines(marks: unknown): unknown {
  if (!isRecord(marks) || !Array.isArray(marks.data)) return marks
  const name = (mark: unknown) =>
    isRecord(mark) && typeof mark.xAxis === 'string' ? { name: mark.xAxis, ...mark } : mark
  return { ...marks, data: marks.data.map(name) }
}

/**
 * Scripts also count time in seconds, or write 2024 and 20241231: the chart would put these into 1970, and what loggers
 * count in microseconds or nanoseconds thousands of years from now.
 */
function readCount(cell: unknown): unknown {
  const count = Number(cell)
  if (count >= 1e9 && count < 1e10) return count * 1000
  if (count >= 1e17) return count / 1e6
  if (count >= 1e14) return count / 1000
  if (count >= 1e12) return count
  const date = /^((?:19|20)\d\d)(?:(0[1-9]|1[0-2])([0-3]\d)?)?$/.exec(String(count))
  return date ? date.slice(1).filter(Boolean).join('-') : cell
}

/** Where a moment is counted, midnight is that of UTC: west of it, a day would be drawn as the one before. */
const readCountedDay = (cell: unknown) => new Date(Number(readCount(cell))).toISOString().slice(0, 10)

const isCountedDay = (cell: unknown) => {
  const count = readCount(cell)
  return typeof count === 'number' && count % DAY_MS === 0
}

function readPlace(point: unknown, read: (cell: unknown) => unknown): unknown {
  if (isRecord(point)) return { ...point, value: readPlace(point.value, read) }
  return Array.isArray(point) ? (point as unknown[]).with(0, read(point[0])) : point
}

function momentOf(point: unknown): number {
  const value = valueOf(point)
  const place: unknown = Array.isArray(value) ? readCount(value[0]) : undefined
  // A month's number alone would be a moment of 1970.
  return typeof place === 'string' || Number(place) >= 1e10 ? time.parse(place).getTime() : NaN
}

/** An axis with names of its own, or of quarters and weeks, would be empty or in 1970 if it were one of moments. */
export function nameTimes(option: Part): Part {
  const { xAxis, series } = option
  if (!isRecord(xAxis) || xAxis.type !== 'time') return option
  const points = pointsOf(series)
  const areMoments = points.some(
    (point) => !Number.isNaN(momentOf(readCells(point, (text) => writeMoment(text)))),
  )
  const areNamed = Array.isArray(xAxis.data) || points.some((point) => point instanceof Object)
  if (areMoments || !areNamed) return option
  // The form of a moment would stand below each name as it is written.
  const axisLabel = { ...(xAxis.axisLabel as Part), formatter: undefined }
  return { ...option, xAxis: { ...xAxis, type: 'category', axisLabel } }
}

/** Rows come in any order, and a line would run back and forth between them. */
function sortLine(points: unknown[]): unknown[] {
  const placed = points.map((point) => ({ point, moment: momentOf(point) }))
  if (placed.some(({ moment }) => Number.isNaN(moment))) return points
  return placed.sort((a, b) => a.moment - b.moment).map(({ point }) => point)
}

/** A chart over time as its axis reads it. */
export function alongTime(option: Part): Part {
  const { xAxis, dataZoom, series } = option
  if (![xAxis].flat().every((axis) => isRecord(axis) && axis.type === 'time')) return option
  const points = pointsOf(series)
  const moments = textsIn(points).filter((text) => MOMENT.test(text))
  const areDays = moments.every((moment) => DAY.test(moment))
  const places = points.map((point) => [valueOf(point)].flat()[0])
  const toMoment = places.every(isCountedDay) ? readCountedDay : readCount
  const clock = areDays ? undefined : findClock(places)
  const isNamed = clock !== undefined && places.some((place) => offsetOf(place as string) !== undefined)
  const read: Read = areDays ? readDay : (text) => writeMoment(text, clock)
  const drawn = [series].flat().map((each) => {
    if (!isRecord(each) || !Array.isArray(each.data)) return each
    const data = each.data.map((point) => readPlace(readCells(point, read), toMoment))
    const { markLine, markArea, markPoint } = each
    const marks = readPlaces({ markLine: nameLines(markLine), markArea, markPoint }, read) as Part
    return { ...each, ...marks, data: each.type === 'line' ? sortLine(data) : data }
  })
  return {
    ...option,
    xAxis: readPlaces(isNamed ? nameClock(xAxis, clock) : xAxis, read),
    dataZoom: readPlaces(dataZoom, read),
    series: drawn,
    useUTC: clock !== undefined,
  }
}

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
