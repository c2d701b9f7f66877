/*
 * Turns a chart's option into one line of text: series that carry a data list come first, then the
 * dataset's tables, joined by semicolons. Strings and numbers are kept, while other values such as
 * null are left out. Each series and each table is cut after MOST_POINTS points or rows, with an
 * ellipsis to tell that more follow.
 */
import { isRecord } from '@lumet/core/is-record'

const MOST_POINTS = 60

/** The numbers of a chart, for those who only hear it. */
export function describeChart({ xAxis, yAxis, series, dataset }: Record<string, unknown>): string {
  const [across, upwards] = [xAxis, yAxis].map((axis) => namesOf([axis].flat()[0]))
  const names = across ?? upwards ?? []
  /** Points that say where they stand may do so by the number of a name. */
  const readCell = (cell: unknown, i: number) =>
    (typeof cell === 'number' && [across, upwards][i]?.[cell]) || cell
  const describeSeries = ({ name, data }: Record<string, unknown>) => {
    const points = Array.isArray(data) ? data.slice(0, MOST_POINTS) : []
    const texts = points.map((point: unknown, i) => {
      const [own, value] = isRecord(point) ? [point.name, point.value] : [undefined, point]
      // With the names Mon and Tue across, the plain list [5, 7] reads "Mon 5, Tue 7", while the
      // point [1, 7] reads "Tue 7", as its first number picks the name. A plain value's own name
      // goes before the one at its place.
      const parts: unknown[] = Array.isArray(value) ? [own, ...value.map(readCell)] : [own ?? names[i], value]
      return parts.filter(isSayable).map(textOf).join(' ')
    })
    const text = texts.join(', ') + (Array.isArray(data) && data.length > MOST_POINTS ? ' …' : '')
    return isSayable(name) ? `${textOf(name)}: ${text}` : text
  }
  const drawn = [series].flat().filter(isRecord)
  const ofSeries = drawn.filter(({ data }) => Array.isArray(data)).map(describeSeries)
  return [...ofSeries, ...[dataset].flat().filter(isRecord).map(describeTable)].join('; ')
}

function namesOf(axis: unknown): unknown[] | undefined {
  const data: unknown = isRecord(axis) && axis.data
  return Array.isArray(data) ? data.map((each: unknown) => (isRecord(each) ? each.value : each)) : undefined
}

function describeTable({ dimensions, source }: Record<string, unknown>): string {
  const rows: unknown[] = Array.isArray(source) ? source : []
  // Without either, the names stay empty and their text is dropped at the end; a first row that is
  // a list is read like the others.
  const names = Array.isArray(dimensions) ? dimensions : isRecord(rows[0]) ? Object.keys(rows[0]) : []
  const texts = [names, ...rows.slice(0, MOST_POINTS)].map((row) =>
    Object.values(row ?? {})
      .map((cell: unknown) => (isRecord(cell) ? cell.name : cell))
      .filter(isSayable)
      .map(textOf)
      .join(' '),
  )
  return texts.filter(Boolean).join(', ') + (rows.length > MOST_POINTS ? ' …' : '')
}

const isSayable = (value: unknown) => typeof value === 'string' || typeof value === 'number'
const textOf = (value: unknown) => String(value)
