import { isRecord } from '@lumet/core/is-record'

const MOST_POINTS = 60

/** The numbers of a chart, for those who only hear it. */
export function describeChart({ xAxis, yAxis, series, dataset }: Record<string, unknown>): string {
  const axes = [xAxis, yAxis].flat().filter(isRecord)
  const categories: unknown[] = axes.map(({ data }) => data).find(Array.isArray) ?? []
  const names = categories.map((each) => (isRecord(each) ? each.value : each))
  const describeSeries = ({ name, data }: Record<string, unknown>) => {
    const points = Array.isArray(data) ? data.slice(0, MOST_POINTS) : []
    const texts = points.map((point: unknown, i) => {
      const [own, value] = isRecord(point) ? [point.name, point.value] : [undefined, point]
      return [own ?? names[i], value].flat().filter(isSayable).map(textOf).join(' ')
    })
    const text = texts.join(', ') + (Array.isArray(data) && data.length > MOST_POINTS ? ' …' : '')
    return isSayable(name) ? `${textOf(name)}: ${text}` : text
  }
  const drawn = [series].flat().filter(isRecord)
  const ofSeries = drawn.filter(({ data }) => Array.isArray(data)).map(describeSeries)
  return [...ofSeries, ...[dataset].flat().filter(isRecord).map(describeTable)].join('; ')
}

function describeTable({ dimensions, source }: Record<string, unknown>): string {
  const rows: unknown[] = Array.isArray(source) ? source : []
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
