import type { DecimalSign } from './written-figures'

export type ColumnType =
  'text' | 'number' | 'currency' | 'percent' | 'badge' | 'boolean' | 'formula' | 'value'

export interface TableColumn {
  key: string
  label: string
  /** "value" shows what a database gave, without rounding or marks. */
  type: ColumnType
  /** The code of a currency, such as "EUR". */
  currency?: string
  /** How its texts write decimals, where that is clear. */
  decimal?: DecimalSign
}

export type TableRow = Record<string, unknown>

export interface TableData {
  columns: TableColumn[]
  rows: TableRow[]
}
