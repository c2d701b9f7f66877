import { useMemo } from 'react'
import { DataTable } from './DataTable'
import type { TableColumn, TableRow } from './table-types'

export interface SqlResultTableProps {
  rows: TableRow[]
  /** Their names, in the order to show. */
  columns: string[]
  /** Who shows it. */
  toolName: string
  className?: string
}

/** What a query gave, value by value as the database wrote it. */
export function SqlResultTable({ rows, columns, toolName, className }: SqlResultTableProps) {
  const shown = useMemo(
    () => columns.map((key): TableColumn => ({ key, label: key, type: 'value' })),
    [columns],
  )
  return <DataTable columns={shown} rows={rows} label={toolName} className={className} />
}
