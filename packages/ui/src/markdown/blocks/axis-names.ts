import { isRecord } from '@lumet/core/is-record'

type Part = Record<string, unknown>

/** An axis without names of its own takes them from the first column of the chart's table, or of its points. */
export function namesAlong({ type, data }: Part, { dataset, series }: Part): unknown[] {
  if (Array.isArray(data)) return data
  const [table, first] = [[dataset].flat()[0], [series].flat()[0]]
  const source = isRecord(table) ? table.source : isRecord(first) ? first.data : undefined
  if (type !== 'category' || !Array.isArray(source) || !source.every((row) => row instanceof Object))
    return []
  const rows = source.map((row) => Object.values(row as Part))
  const hasHeader = Array.isArray(source[0]) && rows[0]?.every((cell) => typeof cell === 'string')
  return rows.slice(hasHeader ? 1 : 0).map(([name]) => name)
}

/** Of points that are named as those of a pie are, the axis would tell nothing but their numbers. */
export function nameByPoints(option: Part): Part {
  const { xAxis, series, dataset } = option
  const first = [series].flat()[0]
  if (!isRecord(xAxis) || xAxis.type !== 'category' || xAxis.data || dataset || !isRecord(first))
    return option
  const points = Array.isArray(first.data) ? first.data : []
  const areNamed = points.every((point) => isRecord(point) && point.name && !Array.isArray(point.value))
  return areNamed ? { ...option, xAxis: { ...xAxis, data: points.map(({ name }: Part) => name) } } : option
}
