import { isRecord } from '@lumet/core/is-record'
import { time } from 'echarts'

type Part = Record<string, unknown>

/** As databases write a moment: 2024-10-27 02:30:00+02. Charts leave it out, unless its offset has minutes. */
const HOURS_OFFSET = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d(\.\d+)?)?[+-]\d\d$/

const readCell = (cell: unknown) =>
  typeof cell === 'string' && HOURS_OFFSET.test(cell) ? `${cell}:00` : cell

function readPoint(point: unknown): unknown {
  if (Array.isArray(point)) return point.map(readCell)
  return isRecord(point) ? { ...point, value: readPoint(point.value) } : point
}

function momentOf(point: unknown): number {
  const value = isRecord(point) ? point.value : point
  return Array.isArray(value) ? time.parse(value[0] as string).getTime() : NaN
}

/** Rows come in any order, and a line would run back and forth between them. */
function sortLine(points: unknown[]): unknown[] {
  const placed = points.map((point) => ({ point, moment: momentOf(point) }))
  if (placed.some(({ moment }) => Number.isNaN(moment))) return points
  return placed.sort((a, b) => a.moment - b.moment).map(({ point }) => point)
}

/** The series of a chart over time, as its axis reads them. */
export function alongTime({ xAxis, series }: Part): unknown {
  const axes = [xAxis].flat()
  if (!axes.every((axis) => isRecord(axis) && axis.type === 'time')) return series
  return [series].flat().map((each) => {
    if (!isRecord(each) || !Array.isArray(each.data)) return each
    const points = each.data.map(readPoint)
    return { ...each, data: each.type === 'line' ? sortLine(points) : points }
  })
}

/** Left to itself, the chart names a day by its number alone, and within a month nobody knows of which. */
export function nameDays(axis: unknown): unknown {
  if (Array.isArray(axis)) return axis.map(nameDays)
  if (!isRecord(axis) || axis.type !== 'time') return axis
  return { ...axis, axisLabel: { formatter: { day: '{MM}-{dd}' }, ...(axis.axisLabel as Part) } }
}
