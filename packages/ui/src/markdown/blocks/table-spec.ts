/*
 * Turns the JSON of a table into typed columns and rows keyed by column. The spec is first brought
 * into one form, whether its rows are records, lists or bare values; then number columns that hold
 * years are retyped, and text columns get the decimal sign found for them. Where a source is named
 * instead, columns and rows stay empty, so the later steps change nothing.
 */
import { ExactNumber, parseExactJson } from '@lumet/core/exact-json'
import { isRecord } from '@lumet/core/is-record'
import type { ColumnType, TableColumn, TableData, TableRow } from '../../tables/table-types'
import { findJsonDecimals } from '../../tables/column-decimals'
import type { DecimalSign } from '../../tables/written-figures'

export interface TableSpec extends TableData {
  title?: string
  filename?: string
  sheetName?: string
}

/**
 * 'value' is not among them, so a spec that asks for it gets 'text'; the code below gives that
 * type itself.
 */
const TYPES = new Set<ColumnType>(['text', 'number', 'currency', 'percent', 'badge', 'boolean', 'formula'])

/** Reads the text of a table block or of the file that it names; raises when that is no table. */
export function parseTableSpec(text: string, usual?: DecimalSign): TableSpec & { src?: string } {
  const spec = readSpec(text)
  const columns = spec.columns.map((column) => nameYears(column, spec.rows))
  return { ...spec, columns: addDecimals(columns, spec.rows, usual) }
}

function addDecimals(columns: TableColumn[], rows: readonly TableRow[], usual?: DecimalSign): TableColumn[] {
  // Columns of other types give an empty list instead of being left out, so that decimals[i]
  // belongs to columns[i].
  const texts = columns.map(({ key, type }) =>
    type === 'text' ? rows.map((row) => row[key]).filter((value) => typeof value === 'string') : [],
  )
  const decimals = findJsonDecimals(texts, usual)
  return columns.map((column, i) =>
    column.type === 'text' && decimals[i] ? { ...column, decimal: decimals[i] } : column,
  )
}

/** As numbers, years would be written 2,024. */
function nameYears(column: TableColumn, rows: readonly TableRow[]): TableColumn {
  // One row that lacks the value keeps the number type, as String(undefined) does not match.
  // Without rows, `every` is true and the type becomes 'value'.
  const areYears = rows.every((row) => /^(19|20)\d\d$/.test(String(row[column.key])))
  return column.type === 'number' && areYears ? { ...column, type: 'value' } : column
}

function readSpec(text: string): TableSpec & { src?: string } {
  const spec: unknown = parseExactJson(text)
  const { title, filename, sheetName, src, columns, rows } = isRecord(spec) ? spec : { rows: spec }
  const names = { title: textOf(title), filename: textOf(filename), sheetName: textOf(sheetName) }
  // A source wins over columns and rows that stand beside it.
  if (typeof src === 'string' && src) return { ...names, src, columns: [], rows: [] }
  if (!Array.isArray(rows)) throw new Error('no rows')
  // Unreadable columns stay as undefined, since lists find their column by its place; for records
  // they are dropped below.
  const given = Array.isArray(columns) ? columns.map(readColumn) : []
  // `every` is also true of an empty list, and readLists would then replace the keys of the given
  // columns by places.
  if (rows.length > 0 && rows.every((row) => Array.isArray(row)))
    return { ...names, ...readLists(given, rows) }
  // [5, 6] becomes two rows with the one key 'value'. An ExactNumber is an object too, but stands
  // for a single figure.
  const records = rows.map((row): TableRow =>
    isRecord(row) && !(row instanceof ExactNumber) ? row : { value: row },
  )
  const known = given.filter((column) => column !== undefined)
  return { ...names, columns: known.length ? known : columnsOf(records), rows: records }
}

/** Rows may also be lists, in the order of the columns: their places keep apart two of the same name. */
function readLists(given: (TableColumn | undefined)[], rows: unknown[][]): TableData {
  // With given columns, values beyond the last one get no column; otherwise the longest row sets
  // the width.
  const width = given.length || rows.reduce((most, { length }) => Math.max(most, length), 0)
  const columns = Array.from({ length: width }, (_, i): TableColumn => {
    const unnamed = { label: String(i + 1), type: given.length ? 'text' : 'value' } as const
    // The key comes last to override the given one: in year, sum, sum the two sums get the keys
    // '1' and '2' and keep their label.
    return { ...(given[i] ?? unnamed), key: String(i) }
  })
  // Spreading [2024, 1] gives { 0: 2024, 1: 1 }, which fits the keys above.
  return { columns, rows: rows.map((row) => ({ ...row })) }
}

function readColumn(column: unknown): TableColumn | undefined {
  if (typeof column === 'string') return { key: column, label: column, type: 'text' }
  if (!isRecord(column) || typeof column.key !== 'string') return undefined
  const type = column.type as ColumnType
  return {
    key: column.key,
    label: textOf(column.label) ?? column.key,
    type: TYPES.has(type) ? type : 'text',
    currency: textOf(column.currency),
  }
}

/**
 * Goes through all rows, as a key may first turn up in a late one; columns stand in the order in
 * which their keys are met.
 */
function columnsOf(rows: TableRow[]): TableColumn[] {
  const keys = new Set<string>()
  for (const row of rows) for (const key of Object.keys(row)) keys.add(key)
  return [...keys].map((key) => ({ key, label: key, type: 'value' }))
}

/**
 * An empty text counts as missing, so that a column's label falls back to its key.
 */
function textOf(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}
