import { isRecord } from '@lumet/core/is-record'
import { time } from 'echarts'
import { findClock, nameClock, offsetOf, writeMoment } from './chart-clock'
import { pointsOf, type Part, valueOf } from './chart-parts'

/** A day or month as databases cut it out of moments: it is the same one for readers in other time zones. */
const DAY = /^(\d{4}-\d\d-\d\d)[ T]00:00(:00(\.0+)?)?(Z|[+-]\d\d(:?\d\d)?)?$/
const MOMENT = /^\d{4}[-/]\d\d[-/]\d\d[ T]\d\d:\d\d/

/** Says what a text in a point or a mark tells the chart. */
type Read = (text: string) => string

const readDay: Read = (text) => text.replace(DAY, '$1')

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

/** A line at a moment goes on telling it as it was written, or the day that is counted like those of the points. */
function nameLines(marks: unknown, toMoment: (cell: unknown) => unknown): unknown {
  if (!isRecord(marks) || !Array.isArray(marks.data)) return marks
  const name = (mark: unknown) => {
    const xAxis = isRecord(mark) && toMoment(mark.xAxis)
    return isRecord(mark) && typeof xAxis === 'string' ? { name: xAxis, ...mark, xAxis } : mark
  }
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

const DAY_MS = 86_400_000

/** Where a moment is counted, midnight is that of UTC: west of it, a day would be drawn as the one before. */
const readCountedDay = (cell: unknown) =>
  isCountedDay(cell) ? new Date(Number(readCount(cell))).toISOString().slice(0, 10) : cell

const isCountedDay = (cell: unknown) => {
  const count = readCount(cell)
  return typeof count === 'number' && count % DAY_MS === 0
}

function readPlace(point: unknown, read: (cell: unknown) => unknown): unknown {
  if (isRecord(point)) return { ...point, value: readPlace(point.value, read) }
  return Array.isArray(point) ? (point as unknown[]).with(0, read(point[0])) : point
}

export function momentOf(point: unknown): number {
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
    const marks = readPlaces({ markLine: nameLines(markLine, toMoment), markArea, markPoint }, read) as Part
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
