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
  const { xAxis, dataset } = option
  if (!isRecord(xAxis) || xAxis.type !== 'category' || xAxis.data || dataset) return option
  const all = [option.series].flat().filter(isRecord)
  const points = all.map(({ data }) => (Array.isArray(data) ? data : []) as unknown[])
  const lists = points.map((each) => each.map((point) => (isRecord(point) && point.name) || undefined))
  const named = lists.filter((list) => list.some(Boolean))
  const names = [...new Set(named.flat())]
  const hasTwice = named.some((list) => new Set(list).size < list.length)
  const arePlaced = points.flat().some((point) => Array.isArray(isRecord(point) ? point.value : point))
  if (names.length === 0 || names.includes(undefined) || hasTwice || arePlaced) return option
  // Each series may leave out some, or tell them in an order of its own. One without names follows the first.
  const series = all.map((each, i) => {
    const list = lists[i]!
    const data = names.map((name) => points[i]![list.indexOf(name)] ?? null)
    return named.includes(list) ? { ...each, data } : each
  })
  return { ...option, xAxis: { ...xAxis, data: names }, series }
}

/** In the order of the series that has all names, or of their dates. Else what the first one lacks stands at the end. */
export function orderNames(option: Part): Part {
  const { xAxis, dataset } = option
  if (!isRecord(xAxis) || xAxis.type !== 'category' || xAxis.data || dataset) return option
  const lists = [option.series].flat().map((series) => {
    const points: unknown[] = isRecord(series) && Array.isArray(series.data) ? series.data : []
    const places = points.map((point) => (isRecord(point) ? point.value : point))
    return [...new Set(places.map((place): unknown => (Array.isArray(place) ? place[0] : undefined)))]
  })
  const names = [...new Set(lists.flat())]
  if (names.length === 0 || !names.every((name) => typeof name === 'string')) return option
  const areDates = names.every((name) => /^\d{4}\b/.test(name))
  const { compare } = new Intl.Collator('en', { numeric: true })
  const whole = lists.find(({ length }) => length === names.length)
  return { ...option, xAxis: { ...xAxis, data: whole ?? (areDates ? names.toSorted(compare) : names) } }
}
