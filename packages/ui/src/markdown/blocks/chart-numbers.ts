import { isRecord } from '@lumet/core/is-record'

type Part = Record<string, unknown>

const PLAIN = /^-?(0|[1-9]\d*)(\.(?<decimals>\d+))?$/

/** With all digits that it has. */
export function writeNumber(value: unknown, language: string): string {
  const text = typeof value === 'number' || typeof value === 'string' ? String(value) : ''
  const number = PLAIN.exec(text)
  if (!number) return ['', 'NaN'].includes(text) ? '-' : text
  const digits = number.groups?.decimals?.length ?? 0
  const format = { minimumFractionDigits: digits, maximumFractionDigits: digits }
  return new Intl.NumberFormat(language, format).format(text as Intl.StringNumericLiteral)
}

/** The numbers along an axis. Left to itself, the chart writes 1,234, which is little more than one to a German. */
export function writeAxis(axis: unknown, language: string): unknown {
  if (Array.isArray(axis)) return axis.map((each) => writeAxis(each, language))
  if (!isRecord(axis) || !['value', 'log'].includes((axis.type ?? (axis.data ? '' : 'value')) as string))
    return axis
  const label = isRecord(axis.axisLabel) ? axis.axisLabel : {}
  const form = label.formatter ?? '{value}'
  if (typeof form !== 'string') return axis
  const formatter = (value: number) => form.replaceAll('{value}', () => writeNumber(value, language))
  const pointer = { label: { formatter: ({ value }: { value: number }) => writeNumber(value, language) } }
  return { ...axis, axisLabel: { ...label, formatter }, axisPointer: axis.axisPointer ?? pointer }
}

/** Other charts tell several values of a point at once, some of which are names or times. */
const HAVE_ONE_VALUE = new Set<unknown>(['line', 'bar', 'pie', 'funnel', 'heatmap'])

/** For the numbers that are told of a point. */
export function writeValues({ series }: Part, language: string): Part {
  const all = [series].flat()
  if (!all.every((each) => isRecord(each) && HAVE_ONE_VALUE.has(each.type))) return {}
  return {
    valueFormatter: (value: unknown) =>
      [value]
        .flat()
        .map((each) => writeNumber(each, language))
        .join(', '),
  }
}
