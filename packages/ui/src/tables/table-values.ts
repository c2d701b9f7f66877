import { ExactNumber, writeExactJson } from '@lumet/core/exact-json'
import { asSearched } from '@lumet/core/plain-signs'
import { createNumberFormat } from '../lib/number-format'
import type { ColumnType, TableColumn, TableRow } from './table-types'
import { asNumber } from './value-sizes'

type Figures = Pick<TableColumn, 'type' | 'currency'>

const FORMATS: Partial<Record<ColumnType, Intl.NumberFormatOptions>> = {
  number: { maximumFractionDigits: 4 },
  formula: { maximumFractionDigits: 4 },
  currency: { trailingZeroDisplay: 'stripIfInteger', minimumFractionDigits: 2, maximumFractionDigits: 2 },
  percent: { style: 'percent', maximumFractionDigits: 2 },
}
/** Of these, somebody wrote each: rates such as 0.93745 and 1.25%. More come from a division, and are rounded. */
const MOST_DECIMALS: Partial<Record<ColumnType, number>> = { number: 10, formula: 10, percent: 4 }
const formatters = new Map<string, Intl.NumberFormat>()

/** What inexact sums leave in place of 0: it has few binary digits, unlike small numbers such as p-values. */
const isRest = (value: number) => Math.abs(value) < 1e-9 && Math.fround(value) === value

/** Numbers that rounding would make nothing, such as rates and unit prices. */
function writeTiny(value: number): Intl.NumberFormatOptions | undefined {
  if (Math.abs(value) >= 0.001 || isRest(value)) return undefined
  const notation = Math.abs(value) < 1e-9 ? 'scientific' : 'standard'
  return { maximumSignificantDigits: 3, notation }
}

function getFormatter(
  { type, currency }: Figures,
  value: unknown,
  decimals: number,
  language: string,
): Intl.NumberFormat {
  const isWritten = decimals > 0 && decimals <= (MOST_DECIMALS[type] ?? 0)
  const digits = isWritten ? undefined : writeTiny(Number(value))
  const key = [type, currency, decimals, language, digits?.notation].join(' ')
  const known = formatters.get(key)
  if (known) return known
  // A sum that is nothing but for its last bits would be -0.
  const signDisplay = 'negative'
  const options: Intl.NumberFormatOptions = { ...FORMATS[type], ...digits, signDisplay }
  if (decimals <= (MOST_DECIMALS[type] ?? 0)) {
    const isShare = type === 'percent'
    options.maximumFractionDigits = isShare ? Math.max(1, decimals - 2) : decimals
    // Zeros that were written tell how exact a number is.
    if (!isShare) options.minimumFractionDigits = decimals
  }
  if (decimals > 0) delete options.trailingZeroDisplay
  let formatter = createNumberFormat(language, options)
  if (type === 'currency' && currency) {
    try {
      const { trailingZeroDisplay } = options
      const amount = { style: 'currency', currency, trailingZeroDisplay, signDisplay, ...digits } as const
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
  const text = asText(value)
  const decimals = /\.(\d+)$/.exec(text)?.[1]?.length ?? 0
  if (typeof value === 'number') return getFormatter(column, value, decimals, language).format(value)
  if (!(value instanceof ExactNumber) && !WRITTEN_NUMBER.test(text)) return text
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

export function searchRows(
  rows: TableRow[],
  columns: TableColumn[],
  text: string,
  language: string,
): TableRow[] {
  const wanted = asSearched(text.trim())
  if (wanted === '') return rows
  return rows.filter((row) =>
    columns.some((column) => {
      const value = row[column.key]
      return [formatCell(value, column, language), asText(value)].some((each) =>
        asSearched(each).includes(wanted),
      )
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
