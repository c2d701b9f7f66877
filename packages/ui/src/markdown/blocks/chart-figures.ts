import { isRecord } from '@lumet/core/is-record'
import { findJsonDecimals } from '../../tables/column-decimals'
import { createLossReader, readWrittenFigure, type DecimalSign } from '../../tables/written-figures'
import { valueOf, type Part } from './chart-parts'

export const isFigureAxis = (axis: unknown) =>
  isRecord(axis) && ['value', 'log'].includes((axis.type ?? (axis.data ? 'category' : 'value')) as string)

/** Of each point, which of its values are figures; the others name it. */
function hasFigureAt({ xAxis, yAxis }: Part, { xAxisIndex = 0, yAxisIndex = 0 }: Part): boolean[] {
  const axes = [[xAxis].flat()[Number(xAxisIndex)], [yAxis].flat()[Number(yAxisIndex)]]
  return axes.map(isFigureAxis)
}

const isText = (value: unknown): value is string => typeof value === 'string' && !/^\s*-?\s*$/.test(value)

/** A thousand, or little more than one. */
const UNCLEAR = /^-?[1-9]\d{0,2}\.\d{3}$/

/**
 * For values that stand together: gives what a chart can draw of each, and else what it can't. Names beside them, such as
 * 0,5 l or 2,4-D, may make them doubtful.
 */
function createReader(figures: unknown[], all: unknown[], usual?: DecimalSign): (value: unknown) => unknown {
  const [written = [], beside = []] = [figures, all].map((values) => values.filter(isText))
  // A database's numbers come as texts, too. Where people write them so themselves, nothing speaks against them.
  const areNumbers = usual === '.' && written.every((text) => /^-?\d+\.\d+$/.test(text))
  const decimal = areNumbers ? '.' : findJsonDecimals([written, beside], usual)[0]
  const readLoss = createLossReader(written)
  return (value) => {
    if (!isText(value)) return value
    if (!decimal && UNCLEAR.test(value)) return Number.NaN
    if (decimal !== ',' && Number.isFinite(Number(value))) return value
    return (decimal || !/[.,]/.test(value) ? readWrittenFigure(readLoss(value), decimal) : undefined) ?? value
  }
}

/** Charts take a first row of texts for the names of the columns, even where these stand apart. */
function withHeader(rows: unknown[], dimensions: unknown): unknown[] {
  const [first] = rows
  if (!Array.isArray(dimensions) || !Array.isArray(first)) return rows
  const names = dimensions.map((column: unknown) => String(isRecord(column) ? column.name : column))
  const isFigure = (cell: unknown) =>
    cell === null || (typeof cell === 'string' && readWrittenFigure(cell) !== undefined)
  const areTexts = first.every((cell) => cell === null || typeof cell === 'string')
  return areTexts && first.slice(1).some(isFigure) && !names.includes(String(first[0]))
    ? [names, ...rows]
    : rows
}

/** A table's first column names its rows, and a first row of texts alone its columns: 2015 is no figure there. */
function readTable(dataset: unknown, usual: DecimalSign | undefined, onUnread: () => void): unknown {
  if (Array.isArray(dataset)) return dataset.map((each) => readTable(each, usual, onUnread))
  if (!isRecord(dataset) || !Array.isArray(dataset.source)) return dataset
  const rows = withHeader(dataset.source, dataset.dimensions)
  const isHeader = (row: unknown) =>
    row === rows[0] && Array.isArray(row) && row.every((cell) => typeof cell === 'string')
  const cells = rows.filter((row) => !isHeader(row)).map((row) => Object.values(row ?? {}) as unknown[])
  const reader = createReader(
    cells.flatMap((row) => row.slice(1)),
    cells.flat(),
    usual,
  )
  const read = (cell: unknown, i: number) => {
    const figure = i > 0 ? reader(cell) : cell
    if (Number.isNaN(figure)) onUnread()
    return figure
  }
  const source = rows.map((row): unknown => {
    if (Array.isArray(row)) return isHeader(row) ? row : row.map(read)
    return isRecord(row)
      ? Object.fromEntries(Object.entries(row).map(([key, cell], i) => [key, read(cell, i)]))
      : row
  })
  return { ...dataset, source }
}

/**
 * Charts leave out what is written as people do, such as "1,234" or "12.5%", and of a pie the other parts would be told
 * as the whole. Gives the series with numbers in its place, and how many values stay unread, or can be no part of a pie.
 */
export function readFigures(
  option: Part,
  usual?: DecimalSign,
): { option: Part; unread: number; negative: number } {
  let unread = 0
  let negative = 0
  const readSeries = (series: unknown): unknown => {
    if (!isRecord(series) || !Array.isArray(series.data)) return series
    const points: unknown[] = series.data
    const isFigure = [...hasFigureAt(option, series), series.type === 'heatmap']
    const values = points.map(valueOf)
    const figures = values.flatMap((value): unknown[] =>
      Array.isArray(value) ? value.filter((_, i) => isFigure[i]) : [value],
    )
    const reader = createReader(figures, values.flat(), usual)
    const read = (value: unknown): unknown => {
      const figure = reader(value)
      if (isText(value) && !Number.isFinite(Number(figure))) unread++
      return figure
    }
    // Between two axes of names, each point is a name, too.
    const isName = option.xAxis !== undefined && !isFigure.includes(true)
    const readValue = (value: unknown) => {
      if (Array.isArray(value)) return value.map((each: unknown, i) => (isFigure[i] ? read(each) : each))
      return isName ? value : read(value)
    }
    const data = points.map((point) =>
      isRecord(point) ? { ...point, value: readValue(point.value) } : readValue(point),
    )
    if (series.type === 'pie') negative += data.filter((point) => Number(valueOf(point)) < 0).length
    return { ...series, data }
  }
  const series = Array.isArray(option.series) ? option.series.map(readSeries) : readSeries(option.series)
  const dataset = readTable(option.dataset, usual, () => unread++)
  return {
    option: { ...option, series, ...(dataset !== undefined && { dataset }) },
    unread,
    negative,
  }
}
