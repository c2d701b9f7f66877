import { isRecord } from '@lumet/core/is-record'
import { time } from 'echarts'
import { writeNumber } from './chart-numbers'
import { valueOf, type Part } from './chart-parts'

type Point = unknown[] | (Part & { value: unknown[] })

const cellsOf = (point: Point) => (Array.isArray(point) ? point : point.value)
const isPoint = (point: unknown): point is Point =>
  Array.isArray(point) || (isRecord(point) && Array.isArray(point.value))

/** The lower axis has the first cell of a point, that at the side the second. */
const CELLS = [0, 1] as const

/** Where a point stands, for series between axes without names. */
function findPlace({ xAxis, yAxis }: Part, { xAxisIndex = 0, yAxisIndex = 0 }: Part) {
  const axes = [[xAxis].flat()[Number(xAxisIndex)], [yAxis].flat()[Number(yAxisIndex)]]
  const types = axes.map((axis) => isRecord(axis) && (axis.type ?? (axis.data ? 'category' : 'value')))
  if (types.includes('category')) return undefined
  const cell = CELLS.find((each) => types[each] === 'time')
  const read = (point: Point) =>
    cell === undefined ? Number(cellsOf(point)[0]) : time.parse(cellsOf(point)[cell]).getTime()
  return { cell: cell ?? 0, read }
}

/** The points by their place; a second one at the same place has its own. */
function placePoints(points: Point[], read: (point: Point) => number): Map<string, Point> {
  const placed = new Map<string, Point>()
  for (const point of points) {
    let repeat = 0
    while (placed.has(`${read(point)} ${repeat}`)) repeat++
    placed.set(`${read(point)} ${repeat}`, point)
  }
  return placed
}

/** A point that only holds up the others shows neither itself nor its 0, which nobody measured. */
const UNSEEN = { symbol: 'none' }

/**
 * Charts lay the second value of one series on the second of the next, wherever they stand: where one has no value for
 * February, its March would be added to the February of the others. So it gets a point there that adds nothing.
 */
export function alignStacks(option: Part, language: string): unknown {
  const all = [option.series].flat()
  const stacks = new Map<string, { index: number; cell: 0 | 1; points: Map<string, Point> }[]>()
  all.forEach((series, index) => {
    if (!isRecord(series) || !series.stack || !Array.isArray(series.data)) return
    const place = findPlace(option, series)
    if (!place || !series.data.every(isPoint)) return
    const name = JSON.stringify([series.stack, series.xAxisIndex ?? 0, series.yAxisIndex ?? 0])
    const points = placePoints(series.data, place.read)
    stacks.set(name, [...(stacks.get(name) ?? []), { index, cell: place.cell, points }])
  })
  const aligned = [...all]
  for (const members of stacks.values()) {
    const places = new Map(members.flatMap(({ points }) => [...points]))
    const order = [...places.keys()].toSorted((a, b) => parseFloat(a) - parseFloat(b))
    for (const { index, cell, points } of members) {
      const series = all[index] as Part
      // The area of a line needs a height everywhere.
      const nothing = series.type === 'line' ? 0 : null
      const emptyAt = (place: string) => ({
        ...UNSEEN,
        value: cellsOf(places.get(place)!).map((value, i) => (i === cell ? value : nothing)),
      })
      const valueFormatter = (value: unknown, i: number) =>
        points.has(order[i]!) ? writeNumber(value, language) : '-'
      const data = order.map((place) => points.get(place) ?? emptyAt(place))
      aligned[index] = { ...series, data, tooltip: { ...(series.tooltip as Part), valueFormatter } }
    }
  }
  return stacks.size ? aligned : option.series
}

const isMissing = (height: unknown) =>
  height === null || height === undefined || height === '-' || height === ''

/** Without a height at one point, the area would vanish on both sides of it, and leave a hole below the next one. */
export function fillAreas(series: unknown, language: string): unknown {
  if (Array.isArray(series)) return series.map((each) => fillAreas(each, language))
  if (!isRecord(series) || !series.stack || !series.areaStyle || !Array.isArray(series.data)) return series
  const points: unknown[] = series.data
  const missing = points.map((point) => isMissing(isPoint(point) ? cellsOf(point)[1] : valueOf(point)))
  if (!missing.includes(true)) return series
  const data = points.map((point, i) => {
    if (!missing[i]) return point
    const value = isPoint(point) ? cellsOf(point).with(1, 0) : 0
    return { ...(isRecord(point) && point), ...UNSEEN, value }
  })
  const tooltip = isRecord(series.tooltip) ? series.tooltip : {}
  const write = tooltip.valueFormatter as ((value: unknown, i: number) => string) | undefined
  const valueFormatter = (value: unknown, i: number) =>
    missing[i] ? '-' : (write?.(value, i) ?? writeNumber(value, language))
  return { ...series, data, tooltip: { ...tooltip, valueFormatter } }
}
