import { isRecord } from '@lumet/core/is-record'
import { pointsOf, type Part, valueOf } from './chart-parts'

/** More would not be read one by one, and the chart may leave some out. */
export const MAX_NAMES = 60

/** An axis without names of its own takes them from the first column of the chart's table. */
export function namesAlong({ type, data }: Part, { dataset }: Part): unknown[] {
  if (Array.isArray(data)) return data
  const table = [dataset].flat()[0]
  const source = isRecord(table) ? table.source : undefined
  if (type !== 'category' || !Array.isArray(source) || !source.every((row) => row instanceof Object))
    return []
  const rows = source.map((row) => Object.values(row as Part))
  const hasHeader = Array.isArray(source[0]) && rows[0]?.every((cell) => typeof cell === 'string')
  return rows.slice(hasHeader ? 1 : 0).map(([name]) => name)
}

/** A chart shows the names at its side only where each has a line, as those of lying bars need. */
export function countRows(option: Part): number {
  const [below, axis] = [option.xAxis, nameAxes(option).yAxis].map((each) => [each].flat()[0])
  // The table of a heat map has a row for each of its cells.
  const isHeatTable = option.dataset && isRecord(below) && below.type === 'category'
  return isRecord(axis) && !isHeatTable ? namesAlong(axis, option).length : 0
}

/** Names the axes whose names only the points tell: they would have numbers, or the names in any order. */
export const nameAxes = (option: Part): Part => nameAxis(nameAxis(typeAxis(option), 'xAxis', 0), 'yAxis', 1)

/** Along names, an axis that says nothing of its type would be one of numbers, and have nothing on it. */
export function typeAxis(option: Part): Part {
  const { xAxis, yAxis, series } = option
  if (!isRecord(xAxis) || xAxis.type || xAxis.data || !isRecord(yAxis) || yAxis.type === 'category')
    return option
  const named = { ...xAxis, type: 'category' }
  const points = pointsOf(series)
  const names = option.dataset ? namesAlong(named, option) : points.map((point) => nameOf(point, 0))
  const areNames = names.length > 0 && names.every((name) => typeof name === 'string' && isNaN(Number(name)))
  return areNames ? { ...option, xAxis: named } : option
}

const isPlaced = (point: unknown) => Array.isArray(valueOf(point))

/** A point says where it stands by one of its values, or has a name as those of a pie do. */
function nameOf(point: unknown, cell: number): unknown {
  const value = valueOf(point)
  if (Array.isArray(value)) return value[cell]
  const name = isRecord(point) && point.name
  return typeof name === 'number' ? String(name) : name || undefined
}

/** Numbers say which of the names they mean. Of the 2024th there would be nothing: there, they are names themselves. */
function placeNumbers(option: Part, names: unknown[], cell: number): Part {
  const texts = names.map(String)
  const all = [option.series].flat()
  const cells = all.flatMap((series) => pointsOf(series).filter(isPlaced)).map((point) => nameOf(point, cell))
  const areNames = cells.some((name) => Number(name) >= names.length)
  if (!areNames || !cells.every((name) => texts.includes(String(name)))) return option
  const place = (point: unknown): unknown => {
    if (isRecord(point)) return { ...point, value: place(point.value) }
    return Array.isArray(point) ? (point as unknown[]).with(cell, texts.indexOf(String(point[cell]))) : point
  }
  const series = all.map((each) =>
    isRecord(each) && each.data ? { ...each, data: pointsOf(each).map(place) } : each,
  )
  return { ...option, series }
}

/** Of these, each point has a place of its own; others put several above one name. */
const HAVE_OWN_PLACES = new Set<unknown>(['bar', 'line'])

export const hasOwnPlaces = (series: unknown): boolean => isRecord(series) && HAVE_OWN_PLACES.has(series.type)

/** Two pupils may have the same name: the chart would draw the one above the other. */
function placeNamesakes(option: Part, side: 'xAxis' | 'yAxis', cell: number): Part {
  const axis = option[side]
  const all = [option.series].flat()
  const [names = [], ...others] = all.map((series) => pointsOf(series).map((point) => nameOf(point, cell)))
  const areNames = names.every((name) => typeof name === 'string') && new Set(names).size < names.length
  const areSame = [...others, ...(isRecord(axis) && axis.data ? [axis.data] : [])].every(
    (list) =>
      Array.isArray(list) && list.length === names.length && names.every((name, i) => name === list[i]),
  )
  if (!isRecord(axis) || axis.type !== 'category' || !areNames || !areSame || !all.every(hasOwnPlaces))
    return option
  const place = (point: unknown, i: number): unknown => {
    if (isRecord(point)) return { ...point, value: place(point.value, i) }
    return Array.isArray(point) ? (point as unknown[]).with(cell, i) : point
  }
  const series = all.map((each) => ({ ...(each as Part), data: pointsOf(each).map(place) }))
  return { ...option, [side]: { ...axis, data: names }, series }
}

function nameAxis(given: Part, side: 'xAxis' | 'yAxis', cell: number): Part {
  const option = placeNamesakes(given, side, cell)
  const axis = option[side]
  if (isRecord(axis) && Array.isArray(axis.data)) return placeNumbers(option, axis.data, cell)
  if (!isRecord(axis) || axis.type !== 'category' || option.dataset) return option
  const all = [option.series].flat().filter(isRecord)
  const drawn = all.map((series) => {
    const points = pointsOf(series)
    const names = points.map((point) => nameOf(point, cell))
    const hasNames = names.some((name) => name !== undefined)
    return { series, points, names, isMoved: hasNames && !points.every(isPlaced) }
  })
  const data = orderNames(drawn.map(({ names }) => names).filter((names) => names.some(Boolean)))
  const hasTwice = drawn.some(({ names, isMoved }) => isMoved && new Set(names).size < names.length)
  if (data.length === 0 || hasTwice || !data.every((name) => typeof name === 'string')) return option
  // Each series may leave out some, or tell them in an order of its own. One without names follows the first.
  const series = drawn.map(({ series, points, names, isMoved }) =>
    isMoved ? { ...series, data: data.map((name) => points[names.indexOf(name)] ?? null) } : series,
  )
  return { ...option, [side]: { ...axis, data }, series }
}

/** That of the series that has all names, or of their dates. Else what the first one lacks stands at the end. */
function orderNames(lists: unknown[][]): unknown[] {
  const names = [...new Set(lists.flat())]
  const whole = lists.find((list) => new Set(list).size === names.length)
  if (whole) return [...new Set(whole)]
  const areDates = names.every((name) => /^\d{4}\b/.test(String(name)))
  const { compare } = new Intl.Collator('en', { numeric: true })
  return areDates ? names.map(String).toSorted(compare) : names
}
