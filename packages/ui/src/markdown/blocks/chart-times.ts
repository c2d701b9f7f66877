import { isRecord } from '@lumet/core/is-record'
import { time } from 'echarts'

type Part = Record<string, unknown>

/** As databases write a moment: 2024-10-27 02:30:00+02. Charts leave it out, unless its offset has minutes. */
const HOURS_OFFSET = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d(\.\d+)?)?[+-]\d\d$/

/** A day or month as databases cut it out of moments: it is the same one for readers in other time zones. */
const DAY = /^(\d{4}-\d\d-\d\d)[ T]00:00(:00(\.0+)?)?(Z|[+-]\d\d(:?\d\d)?)$/
const MOMENT = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d/

/** All texts in points or rows, however these are written. */
const textsIn = (part: unknown): string[] =>
  typeof part === 'string' ? [part] : part instanceof Object ? Object.values(part).flatMap(textsIn) : []

function readCells(part: unknown, areDays: boolean): unknown {
  if (typeof part === 'string') {
    if (areDays) return part.replace(DAY, '$1')
    return HOURS_OFFSET.test(part) ? `${part}:00` : part
  }
  if (Array.isArray(part)) return part.map((each) => readCells(each, areDays))
  if (!isRecord(part)) return part
  return Object.fromEntries(Object.entries(part).map(([key, value]) => [key, readCells(value, areDays)]))
}

/** Scripts also count time in seconds, or write 2024 and 20241231: the chart would put these into 1970. */
function readCount(cell: unknown): unknown {
  const count = Number(cell)
  if (count >= 1e9 && count < 1e10) return count * 1000
  if (count >= 1e12) return count
  const date = /^((?:19|20)\d\d)(?:(0[1-9]|1[0-2])([0-3]\d)?)?$/.exec(String(count))
  return date ? date.slice(1).filter(Boolean).join('-') : cell
}

function readPlace(point: unknown): unknown {
  if (isRecord(point)) return { ...point, value: readPlace(point.value) }
  return Array.isArray(point) ? (point as unknown[]).with(0, readCount(point[0])) : point
}

function momentOf(point: unknown): number {
  const value = isRecord(point) ? point.value : point
  return Array.isArray(value) ? time.parse(readCount(value[0])).getTime() : NaN
}

const rowsOf = (dataset: unknown): unknown[] =>
  [dataset]
    .flat()
    .flatMap((table) => (isRecord(table) && Array.isArray(table.source) ? (table.source as unknown[]) : []))

/** Of a table, each cell may be the moment. The chart reads 2024 there as no year. */
const placesIn = (dataset: unknown): unknown[] =>
  rowsOf(dataset)
    .flatMap((row): unknown[] => Object.values(row ?? {}))
    .filter((cell) => (isNaN(Number(cell)) ? typeof cell === 'string' : Number(cell) >= 1e12))
    .map((cell) => [cell])

/** An axis with names of its own, or of quarters and weeks, would be empty or in 1970 if it were one of moments. */
export function nameTimes(option: Part): Part {
  const { xAxis, series, dataset } = option
  if (!isRecord(xAxis) || xAxis.type !== 'time') return option
  const drawn = [series].flat().flatMap((each) => (isRecord(each) ? each.data : []))
  const points = [...drawn, ...placesIn(dataset)]
  const areMoments = points.some((point) => !Number.isNaN(momentOf(readCells(point, false))))
  const areNamed = Array.isArray(xAxis.data) || rowsOf(dataset).length > 0 || textsIn(points).length > 0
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

/** What a chart over time draws, as its axis reads it. */
export function alongTime({ xAxis, series, dataset }: Part): Part {
  const axes = [xAxis].flat()
  if (!axes.every((axis) => isRecord(axis) && axis.type === 'time')) return { series, dataset }
  const all = [series].flat()
  const points = all.map((each) => (isRecord(each) ? each.data : undefined))
  const moments = textsIn([points, dataset]).filter((text) => MOMENT.test(text))
  const areDays = moments.every((moment) => DAY.test(moment))
  const drawn = all.map((each) => {
    if (!isRecord(each) || !Array.isArray(each.data)) return each
    const data = each.data.map((point) => readPlace(readCells(point, areDays)))
    return { ...each, data: each.type === 'line' ? sortLine(data) : data }
  })
  return { series: drawn, dataset: readCells(dataset, areDays) }
}

const DAY_MS = 86_400_000

function momentsIn({ series, dataset }: Part): Date[] {
  const points = [series].flat().flatMap((each) => (isRecord(each) ? each.data : []))
  return [...points, ...placesIn(dataset)]
    .map((point) => new Date(momentOf(point)))
    .filter((moment) => !isNaN(+moment))
}

/** Between bars of months, the chart would name days, and leave out the months for them. */
function findLeastStep(moments: Date[]): number {
  if (moments.length === 0 || moments.some((moment) => moment.getHours() + moment.getMinutes() > 0)) return 0
  if (moments.some((moment) => moment.getDate() > 1)) return DAY_MS
  return moments.some((moment) => moment.getMonth() > 0) ? 28 * DAY_MS : 365 * DAY_MS
}

/** Such as Mondays or the last days of months. Where there are many weeks, their months tell more. */
function areApart(days: number[]): boolean {
  const least = (days.length > 16 ? 27 : 1.5) * DAY_MS
  return days.every((day, i) => i === 0 || day - days[i - 1]! > least)
}

/** Left to itself, the chart names a day by its number alone, and within a month nobody knows of which. */
export function nameDays(axis: unknown, drawn: Part): unknown {
  if (Array.isArray(axis)) return axis.map((each) => nameDays(each, drawn))
  if (!isRecord(axis) || axis.type !== 'time') return axis
  const moments = momentsIn(drawn)
  const minInterval = findLeastStep(moments)
  const days = [...new Set(moments.map(Number))].toSorted((a, b) => a - b)
  if (minInterval === DAY_MS && areApart(days)) {
    // Other days would stand below them, and 2027 below the last of 2026.
    const ticks = { customValues: days }
    const own = axis.axisLabel as Part | undefined
    // Forms for years, months and days would name each of them by its day alone.
    const formatter = typeof own?.formatter === 'string' ? own.formatter : '{MM}-{dd}\n{yyyy}'
    const axisLabel = { ...own, ...ticks, formatter }
    return { ...axis, axisTick: { ...(axis.axisTick as Part), ...ticks }, axisLabel }
  }
  const axisLabel = { formatter: { day: '{MM}-{dd}' }, ...(axis.axisLabel as Part) }
  return { minInterval, ...axis, axisLabel }
}
