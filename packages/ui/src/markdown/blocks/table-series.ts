import { isRecord } from '@lumet/core/is-record'
import { hasOwnPlaces, typeAxis } from './axis-names'
import { pointsOf, type Part } from './chart-parts'

type Row = unknown[] | Part

/** Of these, each point has several figures. */
const FIGURES: Record<string, number> = { candlestick: 4, boxplot: 5 }

/** The chart's only table, with its rows. */
function findTable({ dataset }: Part): (Part & { source: unknown[] }) | undefined {
  const [table, ...others] = [dataset].flat()
  const isOnly = isRecord(table) && Array.isArray(table.source) && others.length === 0
  return isOnly ? (table as Part & { source: unknown[] }) : undefined
}

/** The series say whether their table has a row for each moment, or a column. */
function readRows(source: unknown[], series: unknown[]): Row[] {
  const rows = source.filter((row) => row instanceof Object) as Row[]
  const isTurned = series.some((each) => isRecord(each) && each.seriesLayoutBy === 'row')
  const [first] = rows
  if (!isTurned || !Array.isArray(first)) return rows
  return first.map((_, i) => rows.map((row) => (row as unknown[])[i]))
}

const hasNames = (axis: unknown) => isRecord(axis) && axis.type === 'category' && !axis.data

/**
 * Along time, the chart would take two columns of its table for each series, and so figures for the times of the second.
 * Here all share the first, unless they name another. Along names, it would draw rows of the same name as one.
 */
export function drawTable(option: Part): Part {
  const { series, dataset } = option
  const { xAxis, yAxis } = typeAxis(option)
  const table = findTable(option)
  const isTime = isRecord(xAxis) && xAxis.type === 'time'
  const isLying = !isTime && hasNames(yAxis)
  const areNamed = (isLying || hasNames(xAxis)) && [series].flat().every(hasOwnPlaces)
  if (!table || !(isTime || areNamed)) return option
  const all = [series].flat()
  const rows = readRows(table.source, all)
  const [first = []] = rows
  const hasHeader = Array.isArray(first) && first.every((cell) => typeof cell === 'string')
  const own = Array.isArray(first) ? (hasHeader ? first : []) : Object.keys(first)
  const columns = Array.isArray(table.dimensions) ? table.dimensions : own
  const names = columns.map((column: unknown) => (isRecord(column) ? column.name : column))
  const placeOf = (column: unknown) => (typeof column === 'number' ? column : names.indexOf(column))
  const cellIn = (row: Row, place: number) => (Array.isArray(row) ? row[place] : row[String(names[place])])
  let taken = 0
  const takeColumns = (type: unknown) => Array.from({ length: FIGURES[String(type)] ?? 1 }, () => ++taken)
  const draw = (each: unknown) => {
    // A pie beside the axes takes its names and figures from the table itself.
    if (!isRecord(each) || each.data || each.type === 'pie') return each
    const { encode, seriesLayoutBy: _, ...look } = each
    const { x, y } = isRecord(encode) ? encode : {}
    const [along, figures] = isLying ? [y, x] : [x, y]
    const places = [along ?? 0, figures ?? takeColumns(each.type)].flat().map(placeOf)
    const name = names[places[1]!]
    if (isLying) places.reverse()
    const data = rows.slice(hasHeader ? 1 : 0).map((row) => places.map((place) => cellIn(row, place)))
    // Labels may tell a figure by the name of its column. Several figures of a point have names of the chart's own.
    const dimensions = places.map((place) => names[place])
    return { ...(places.length === 2 && { name, dimensions }), ...look, data }
  }
  const drawn = all.map(draw)
  const rowNames = pointsOf(drawn[0]).map((point) => (point as unknown[])[isLying ? 1 : 0])
  if (!isTime && new Set(rowNames).size === rowNames.length) return option
  const isRead = drawn.every((each) => isRecord(each) && each.data)
  return { ...option, series: drawn, dataset: isRead ? undefined : dataset }
}

const isFigure = (cell: unknown) => cell !== '' && Number.isFinite(Number(cell))
const isYear = (cell: unknown) => /^(19|20)\d\d$/.test(String(cell))

/** Where years name the rows of a table, the chart would draw them as figures, and name their slices by the real ones. */
export function nameSlices(option: Part): Part {
  const source = findTable(option)?.source
  if (!source) return option
  // The first row may name the columns.
  const rows = source.slice(-Math.max(1, source.length - 1))
  const cellsAt = (place: number) =>
    rows.flatMap((row: unknown) =>
      row instanceof Object ? ((Object.values(row) as unknown[])[place] ?? []) : [],
    )
  const figures = cellsAt(1)
  if (figures.length === 0 || !figures.every(isFigure)) return option
  // Of { value: 5, name: '2026' }, the chart takes the figure first by itself.
  const [first] = source
  const columns: unknown[] = Array.isArray(first) ? first : Object.keys(first ?? {})
  if (columns[1] === 'name' || (figures.every(isYear) && !cellsAt(0).every(isYear))) return option
  const draw = (each: unknown) =>
    isRecord(each) && ['pie', 'funnel'].includes(String(each.type)) && !each.data && !each.seriesLayoutBy
      ? { encode: { itemName: 0, value: 1 }, ...each }
      : each
  return { ...option, series: [option.series].flat().map(draw) }
}
