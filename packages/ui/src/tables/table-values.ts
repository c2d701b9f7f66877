import type { ColumnType, TableColumn, TableRow } from './table-types'

const FORMATS: Partial<Record<ColumnType, Intl.NumberFormatOptions>> = {
  number: { maximumFractionDigits: 4 },
  formula: { maximumFractionDigits: 4 },
  currency: { style: 'currency', currency: 'USD', trailingZeroDisplay: 'stripIfInteger' },
  percent: { style: 'percent', maximumFractionDigits: 1 },
}
const formatters = new Map<string, Intl.NumberFormat>()

export function formatCell(value: unknown, type: ColumnType, language: string): string {
  if (value === null || value === undefined) return ''
  const format = FORMATS[type]
  if (format && typeof value === 'number') {
    const key = `${type} ${language}`
    const formatter = formatters.get(key) ?? new Intl.NumberFormat(language, format)
    formatters.set(key, formatter)
    return formatter.format(value)
  }
  return asText(value)
}

function asText(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value ?? '')
}

export function isNumeric({ type, key }: TableColumn, rows: readonly TableRow[]): boolean {
  if (type !== 'value') return type in FORMATS
  const values = rows.slice(0, 100).flatMap((row) => row[key] ?? [])
  return values.length > 0 && values.every((value) => asNumber(value) !== undefined)
}

/** Databases give numbers that are too long for a page as text. */
function asNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return value
  const isNumber = typeof value === 'string' && /^-?\d+(\.\d+)?$/.test(value)
  return isNumber ? Number(value) : undefined
}

export interface TableOrder {
  key: string
  isDescending: boolean
}

/** Numbers by their size, texts as people order them; empty cells stay at the end either way. */
export function sortRows(rows: TableRow[], { key, isDescending }: TableOrder, language: string): TableRow[] {
  const { compare } = new Intl.Collator(language, { numeric: true, sensitivity: 'base' })
  const isEmpty = (value: unknown) => value === null || value === undefined || value === ''
  return rows.toSorted((one, other) => {
    const [a, b] = [one[key], other[key]]
    if (isEmpty(a) || isEmpty(b)) return Number(isEmpty(a)) - Number(isEmpty(b))
    const [x, y] = [asNumber(a), asNumber(b)]
    const order = x !== undefined && y !== undefined ? x - y : compare(asText(a), asText(b))
    return isDescending ? -order : order
  })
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
    columns.some(({ key, type }) => {
      const shown = formatCell(row[key], type, language).toLowerCase()
      return shown.includes(wanted) || asText(row[key]).toLowerCase().includes(wanted)
    }),
  )
}

export function toCsv(columns: TableColumn[], rows: readonly TableRow[]): string {
  const cell = (value: unknown) => {
    const text = formatCell(value, 'value', 'en')
    return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
  }
  const lines = [columns.map(({ label }) => label), ...rows.map((row) => columns.map(({ key }) => row[key]))]
  return lines.map((line) => line.map(cell).join(',')).join('\n')
}
