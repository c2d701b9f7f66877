import { isRecord } from '@lumet/core/is-record'
import { createNumberFormat } from '../../lib/number-format'
import type { Part } from './chart-parts'

const PLAIN = /^-?(0|[1-9]\d*)(\.(?<decimals>\d+))?$/

/** Sums end in digits that nobody counted: 0.30000000000000004. */
const withoutRest = (value: number) =>
  Number.isInteger(value) || Math.abs(value) > 1e12 ? value : Number(value.toPrecision(15))

/** Further ones come from a division, such as an average, and would hide the numbers beside them. */
const MOST_DECIMALS = 10

function digitsOf(text: string, decimals: number): Intl.NumberFormatOptions {
  if (decimals <= MOST_DECIMALS) return { minimumFractionDigits: decimals, maximumFractionDigits: decimals }
  return Math.abs(Number(text)) < 0.001 ? { maximumSignificantDigits: 3 } : { maximumFractionDigits: 4 }
}

/** With all digits that tell something. */
export function writeNumber(value: unknown, language: string): string {
  const text = typeof value === 'number' ? String(withoutRest(value)) : typeof value === 'string' ? value : ''
  const number = PLAIN.exec(text)
  if (!number) return ['', 'NaN'].includes(text) ? '-' : text
  const format = digitsOf(text, number.groups?.decimals?.length ?? 0)
  return createNumberFormat(language, format).format(text as Intl.StringNumericLiteral)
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

const SHOWN_BY_ITSELF: Record<string, string> = { bar: '{c}', line: '{c}' }

/** That of a point which also says where it stands, or of a row of the chart's table. */
function figureOf({ value, encode, dimensionNames }: Part, side: string): unknown {
  if (!(value instanceof Object)) return value
  const places = encode as Record<string, number[] | undefined>
  const [place = 1] = places.value ?? places[side] ?? []
  if (Array.isArray(value)) return value[place]
  // A pie doesn't tell the names of its columns.
  return (value as Part)[(dimensionNames as string[])[place] ?? Object.keys(value)[place]!]
}

function writeLabel(label: Part, language: string, side: string, ownForm?: string): Part {
  const form = label.formatter ?? ownForm
  if (typeof form !== 'string' || form.includes('{@')) return label
  const formatter = (point: Part) => {
    const number = writeNumber(figureOf(point, side), language)
    const parts: Part = {
      a: point.seriesName,
      b: point.name,
      c: number,
      value: number,
      d: writeNumber(point.percent, language),
    }
    return form.replace(/\{([abcd]|value)0?\}/g, (_, part: string) => String(parts[part]))
  }
  return { ...label, formatter }
}

/** An average or a highest value is counted by the chart, and may have words of its own. */
function writeMarks(marks: unknown, language: string, side: 'x' | 'y'): unknown {
  if (!isRecord(marks)) return marks
  const [figures, places] = side === 'y' ? ['yAxis', 'xAxis'] : ['xAxis', 'yAxis']
  const formatter = ({ value, name }: Part) => (value == null ? name : writeNumber(value, language))
  const ofPlace = ({ value, name }: Part) => String(name || value)
  const placeLabel = { formatter: (isRecord(marks.label) && marks.label.formatter) || ofPlace }
  const write = (mark: unknown) => {
    if (!isRecord(mark)) return mark
    const label = isRecord(mark.label) ? mark.label : undefined
    // A line up from a year says "2022", as the axis does, not "2,022".
    if (mark[places] !== undefined && mark[figures] === undefined)
      return { ...mark, label: { ...placeLabel, ...label } }
    return label ? { ...mark, label: writeLabel(label, language, 'y') } : mark
  }
  return {
    ...marks,
    label: { formatter, ...(isRecord(marks.label) && writeLabel(marks.label, language, 'y')) },
    ...(Array.isArray(marks.data) && { data: marks.data.map(write) }),
  }
}

/** The numbers that stand beside bars, points and slices, which tell them along one of the axes, and at their marks. */
export function writeLabels(series: unknown, language: string, side: 'x' | 'y' = 'y'): unknown {
  if (Array.isArray(series)) return series.map((each) => writeLabels(each, language, side))
  if (!isRecord(series) || !HAVE_ONE_VALUE.has(series.type)) return series
  const { type, label, markLine, markPoint } = series
  return {
    ...series,
    ...(isRecord(label) && { label: writeLabel(label, language, side, SHOWN_BY_ITSELF[type as string]) }),
    ...(isRecord(markLine) && { markLine: writeMarks(markLine, language, side) }),
    ...(isRecord(markPoint) && { markPoint: writeMarks(markPoint, language, side) }),
  }
}
