import { isRecord } from '@lumet/core/is-record'

type Part = Record<string, unknown>
type Row = unknown[] | Part

/** Of these, each point has several figures. */
const FIGURE_COLUMNS: Record<string, number[]> = { candlestick: [1, 2, 3, 4], boxplot: [1, 2, 3, 4, 5] }

/**
 * Along time, the chart would take two columns of its table for each series, and so figures for the times of the second.
 * Here all share the first, unless they name another.
 */
export function drawTable(option: Part): Part {
  const { xAxis, series, dataset } = option
  const [table, ...others] = [dataset].flat()
  if (!isRecord(xAxis) || xAxis.type !== 'time' || !isRecord(table) || others.length > 0) return option
  if (!Array.isArray(table.source)) return option
  const rows = table.source.filter((row) => row instanceof Object) as Row[]
  const [first = []] = rows
  const hasHeader = Array.isArray(first) && first.every((cell) => typeof cell === 'string')
  const own = Array.isArray(first) ? (hasHeader ? first : []) : Object.keys(first)
  const columns = Array.isArray(table.dimensions) ? table.dimensions : own
  const names = columns.map((column: unknown) => (isRecord(column) ? column.name : column))
  const placeOf = (column: unknown) => (typeof column === 'number' ? column : names.indexOf(column))
  const cellIn = (row: Row, place: number) => (Array.isArray(row) ? row[place] : row[String(names[place])])
  const draw = (each: unknown, i: number) => {
    if (!isRecord(each) || each.data) return each
    const { encode, ...look } = each
    const { x = 0, y = FIGURE_COLUMNS[String(each.type)] ?? i + 1 } = isRecord(encode) ? encode : {}
    const places = [x, y].flat().map(placeOf)
    const data = rows.slice(hasHeader ? 1 : 0).map((row) => places.map((place) => cellIn(row, place)))
    return { name: names[places[1]!], ...look, data }
  }
  return { ...option, series: [series].flat().map(draw), dataset: undefined }
}
