import { ExactNumber, writeExactJson } from '@lumet/core/exact-json'
import type { ColumnType, TableColumn, TableRow } from './table-types'

type Figures = Pick<TableColumn, 'type' | 'currency'>

const FORMATS: Partial<Record<ColumnType, Intl.NumberFormatOptions>> = {
  number: { maximumFractionDigits: 4 },
  formula: { maximumFractionDigits: 4 },
  currency: { trailingZeroDisplay: 'stripIfInteger', minimumFractionDigits: 2, maximumFractionDigits: 2 },
  percent: { style: 'percent', maximumFractionDigits: 1 },
}
const formatters = new Map<string, Intl.NumberFormat>()

/** Rates and unit prices that rounding would make nothing; what is smaller still comes from inexact sums. */
const isTiny = (value: number) => Math.abs(value) < 0.001 && Math.abs(value) > 1e-9

function getFormatter(
  { type, currency }: Figures,
  value: unknown,
  decimals: number,
  language: string,
): Intl.NumberFormat {
  const digits = isTiny(Number(value)) ? { maximumSignificantDigits: 3 } : undefined
  const key = [type, currency, decimals, language, Boolean(digits)].join(' ')
  const known = formatters.get(key)
  if (known) return known
  const options: Intl.NumberFormatOptions = { ...FORMATS[type], ...digits }
  // Zeros that were written tell how exact a number is.
  if (options.maximumFractionDigits === 4) options.minimumFractionDigits = Math.min(decimals, 4)
  if (decimals > 0) delete options.trailingZeroDisplay
  let formatter = new Intl.NumberFormat(language, options)
  if (type === 'currency' && currency) {
    try {
      const { trailingZeroDisplay } = options
      const amount = { style: 'currency', currency, trailingZeroDisplay, ...digits } as const
      formatter = new Intl.NumberFormat(language, amount)
    } catch {
      // No code of a currency: the amount stands alone.
    }
  }
  formatters.set(key, formatter)
  return formatter
}

/** Databases give exact numbers as texts. One with zeros at its start is a name. */
const WRITTEN_NUMBER = /^-?(0|[1-9]\d*)(\.\d+)?$/

export function formatCell(value: unknown, column: Figures, language: string): string {
  if (value === null || value === undefined) return ''
  if (!FORMATS[column.type]) return asText(value)
  if (typeof value === 'number') return getFormatter(column, value, 0, language).format(value)
  const text = asText(value)
  if (!(value instanceof ExactNumber) && !WRITTEN_NUMBER.test(text)) return text
  const decimals = /\.(\d+)$/.exec(text)?.[1]?.length ?? 0
  // As a text, it is formatted digit by digit.
  return getFormatter(column, text, decimals, language).format(text as Intl.StringNumericLiteral)
}

const YES = /^(true|t|yes|y|on|1|是)$/i
const NO = /^(false|f|no|n|off|0|否)$/i

/** Files and scripts write it as a text, too. Nothing for what is neither, as where a value is missing. */
export function readTruth(value: unknown): boolean | undefined {
  const text = asText(value).trim()
  return YES.test(text) || (NO.test(text) ? false : undefined)
}

export function asText(value: unknown): string {
  return typeof value === 'string' ? value : writeExactJson(value ?? '')
}

export function isNumeric({ type, key }: TableColumn, rows: readonly TableRow[]): boolean {
  if (type !== 'value') return type in FORMATS
  const values = rows.slice(0, 100).flatMap((row) => row[key] ?? [])
  return values.length > 0 && values.every((value) => value === 'NaN' || asNumber(value) !== undefined)
}

const PLAIN_NUMBER = /^-?\d+(\.\d+)?$/
const ENDLESS = /^-?Infinity$/

/** Databases give numbers that are too long for a page as text. */
function asNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return value
  if (value instanceof ExactNumber) return Number(value.text)
  const isNumber = typeof value === 'string' && (PLAIN_NUMBER.test(value) || ENDLESS.test(value))
  return isNumber ? Number(value) : undefined
}

/** Amounts and shares as people write them, such as -$1,234.50 or 12.5%. */
const WRITTEN_FIGURE = /^-?\p{Sc}?(\d{1,3}(,\d{3})+|\d+)(\.\d+)?%?$/u

export const readWrittenFigure = (text: string): number | undefined =>
  WRITTEN_FIGURE.test(text) ? Number(text.replace(/[^\d.-]/g, '')) : undefined

/** As databases write a span of time, such as 1 day 02:30:00. */
const WRITTEN_SPAN =
  /^(?=.)(?:([+-]?\d+) years? ?)?(?:([+-]?\d+) mons? ?)?(?:([+-]?\d+) days? ?)?(?:([+-]?)(\d+):(\d\d):(\d\d(?:\.\d+)?))?$/
/** As databases and scripts write a day or a moment, such as 2024-10-27 02:30:00.25+01. */
const WRITTEN_MOMENT =
  /^(\d{4,6})-(\d\d)-(\d\d)(?:[ T](\d\d):(\d\d)(?::(\d\d(?:\.\d+)?))?(?:Z|([+-])(\d\d)(?::?(\d\d))?(?::(\d\d))?)?)?( BC)?$/

/** In seconds. The same time of day comes twice where summer time ends, and .5 is more than .25. */
export function readMoment(text: string): number | undefined {
  const parts = WRITTEN_MOMENT.exec(text)
  if (!parts) return undefined
  const seconds = (from: number) =>
    parts.slice(from, from + 3).reduce((sum, part = '0', i) => sum + Number(part) * 60 ** (2 - i), 0)
  const year = parts[11] ? 1 - Number(parts[1]) : Number(parts[1])
  const day = new Date(0).setUTCFullYear(year, Number(parts[2]) - 1, Number(parts[3])) / 1000
  // Databases go on for longer than programs count.
  if (Number.isNaN(day)) return undefined
  return day + seconds(4) - (parts[7] === '-' ? -seconds(8) : seconds(8))
}

/** What a value is ordered by, when that is no text. */
export function sizeOf(value: unknown): number | undefined {
  const size = asNumber(value)
  if (size !== undefined || typeof value !== 'string') return size
  const figure = readWrittenFigure(value)
  if (figure !== undefined) return figure
  const span = WRITTEN_SPAN.exec(value)
  if (!span) return readMoment(value)
  const [years, months, days] = span.slice(1, 4).map((part) => Number(part ?? 0)) as [number, number, number]
  const [hours, minutes, seconds] = span.slice(5).map((part) => Number(part ?? 0)) as [number, number, number]
  const time = (hours * 60 + minutes) * 60 + seconds
  return ((years * 12 + months) * 30 + days) * 86_400 + (span[4] === '-' ? -time : time)
}

interface SizedRow {
  row: TableRow
  value: unknown
  size: number | undefined
}

/** By all of their digits: long ids differ where the program's own numbers don't. */
function compareSizes(a: SizedRow, b: SizedRow): number | undefined {
  if (a.size === undefined || b.size === undefined) return undefined
  if (a.size !== b.size) return a.size - b.size
  const [one, other] = [asText(a.value), asText(b.value)]
  if (one === other) return 0
  if (!PLAIN_NUMBER.test(one) || !PLAIN_NUMBER.test(other)) return undefined
  const decimals = Math.max(...[one, other].map((text) => text.split('.')[1]?.length ?? 0))
  const [first, second] = [one, other].map((text) => {
    const [whole = '', part = ''] = text.split('.')
    return BigInt(whole + part.padEnd(decimals, '0'))
  })
  return Number(first! - second!)
}

export interface TableOrder {
  key: string
  isDescending: boolean
}

/** Numbers by their size, texts as people order them; empty cells stay at the end either way. */
export function sortRows(rows: TableRow[], { key, isDescending }: TableOrder, language: string): TableRow[] {
  const { compare } = new Intl.Collator(language, { numeric: true, sensitivity: 'base' })
  const isEmpty = (value: unknown) => value === null || value === undefined || value === ''
  const sized = rows.map((row): SizedRow => ({ row, value: row[key], size: sizeOf(row[key]) }))
  // Versions and codes: some of them look like numbers, and 1.10 is no less than 1.9.
  const areCodes = sized.some(({ value, size }) => size === undefined && /^\d/.test(asText(value)))
  sized.sort((a, b) => {
    if (isEmpty(a.value) || isEmpty(b.value)) return Number(isEmpty(a.value)) - Number(isEmpty(b.value))
    const order = (areCodes ? undefined : compareSizes(a, b)) ?? compare(asText(a.value), asText(b.value))
    return isDescending ? -order : order
  })
  return sized.map(({ row }) => row)
}

export function searchRows(
  rows: TableRow[],
  columns: TableColumn[],
  text: string,
  language: string,
): TableRow[] {
  const wanted = text.trim().toLowerCase()
  if (wanted === '') return rows
  return rows.filter((row) =>
    columns.some((column) => {
      const value = row[column.key]
      const shown = formatCell(value, column, language).toLowerCase()
      return shown.includes(wanted) || asText(value).toLowerCase().includes(wanted)
    }),
  )
}

/** An empty text has quotes, a missing value has nothing: as databases write CSV. */
export function toCsv(columns: TableColumn[], rows: readonly TableRow[]): string {
  return toText(columns, rows, { separator: ',', quoted: /^$|["\n\r]|^\s|\s$/ })
}

/** Cells with tabs between them, as spreadsheets take them from the clipboard. */
export function toText(
  columns: TableColumn[],
  rows: readonly TableRow[],
  { separator = '\t', quoted = /["\n\r]/, hasHeader = true } = {},
): string {
  const cell = (value: unknown) => {
    if (value === null || value === undefined) return ''
    const text = asText(value)
    return quoted.test(text) || text.includes(separator) ? `"${text.replaceAll('"', '""')}"` : text
  }
  const header = hasHeader ? [columns.map(({ label }) => label)] : []
  const lines = [...header, ...rows.map((row) => columns.map(({ key }) => row[key]))]
  return lines.map((line) => line.map(cell).join(separator)).join('\n')
}
