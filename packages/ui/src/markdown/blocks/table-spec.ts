import { ExactNumber, parseExactJson } from '@lumet/core/exact-json'
import { isRecord } from '@lumet/core/is-record'
import type { ColumnType, TableColumn, TableData, TableRow } from '../../tables/table-types'

export interface TableSpec extends TableData {
  title?: string
  filename?: string
  sheetName?: string
}

const TYPES = new Set<ColumnType>(['text', 'number', 'currency', 'percent', 'badge', 'boolean', 'formula'])

/** Reads the text of a table block or of the file that it names; raises when that is no table. */
export function parseTableSpec(text: string): TableSpec & { src?: string } {
  const spec: unknown = parseExactJson(text)
  const { title, filename, sheetName, src, columns, rows } = isRecord(spec) ? spec : { rows: spec }
  const names = { title: textOf(title), filename: textOf(filename), sheetName: textOf(sheetName) }
  if (typeof src === 'string' && src) return { ...names, src, columns: [], rows: [] }
  if (!Array.isArray(rows)) throw new Error('no rows')
  const keys = Array.isArray(columns) ? columns.flatMap(readColumn) : []
  // Rows may also be lists, in the order of the columns.
  const records = rows.map((row): TableRow => {
    if (Array.isArray(row))
      return Object.fromEntries(row.map((cell, i) => [keys[i]?.key ?? String(i + 1), cell]))
    return isRecord(row) && !(row instanceof ExactNumber) ? row : { value: row }
  })
  return { ...names, columns: keys.length ? keys : columnsOf(records), rows: records }
}

function readColumn(column: unknown): TableColumn[] {
  if (typeof column === 'string') return [{ key: column, label: column, type: 'text' }]
  if (!isRecord(column) || typeof column.key !== 'string') return []
  const type = column.type as ColumnType
  return [
    {
      key: column.key,
      label: textOf(column.label) ?? column.key,
      type: TYPES.has(type) ? type : 'text',
      currency: textOf(column.currency),
    },
  ]
}

function columnsOf(rows: TableRow[]): TableColumn[] {
  const keys = new Set(rows.slice(0, 100).flatMap((row) => Object.keys(row)))
  return [...keys].map((key) => ({ key, label: key, type: 'value' }))
}

function textOf(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}
