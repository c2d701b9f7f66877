/*
 * Lists tools with their permission, name and description. It uses Info_DataTable directly,
 * without search or an enlarged view, and passes the loading and error states through, so a
 * spinner or the explained error can take the table's place.
 */
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { recordColumns } from '@/components/ui/record-table/record-columns'
import { Info_Badge, Info_StatusBadge } from './Info_Badge'
import { Info_DataTable } from './Info_DataTable'
import { CutText, REST, sortable } from './table-cells'

/**
 * Unlike a permission rule, a tool is never listed as blocked here; the second value shows as the
 * badge for asking.
 */
export type ToolPermission = 'allowed' | 'requires-permission'

export interface ToolRow {
  name: string
  description: string
  permission: ToolPermission
}

export interface ToolsDataTableProps {
  data: ToolRow[]
  loading?: boolean
  error?: string
  maxHeight?: number
}

const column = recordColumns<ToolRow>()

/** The tools that a source offers. */
export function ToolsDataTable({ data, loading, error, maxHeight = 400 }: ToolsDataTableProps) {
  const { t } = useTranslation()
  // The translation function is the one dependency, so new data alone leaves the columns as they
  // were.
  const columns = useMemo(
    () => [
      column.accessor('permission', {
        header: sortable(t('table.access')),
        cell: ({ row }) => <Info_StatusBadge status={row.original.permission} />,
        minSize: 80,
      }),
      column.accessor('name', {
        header: sortable(t('table.tool')),
        cell: ({ row }) => <Info_Badge color="muted">{row.original.name}</Info_Badge>,
        minSize: 100,
      }),
      column.accessor('description', {
        header: t('common.description'),
        // There is no placeholder for a missing description, as the row type requires a string.
        cell: ({ row }) => <CutText text={row.original.description} />,
        meta: REST,
      }),
    ],
    [t],
  )
  // The empty text concerns a finished load with no tools; during loading or after an error
  // Info_DataTable returns before it reaches the table.
  return (
    <Info_DataTable
      columns={columns}
      data={data}
      loading={loading}
      error={error}
      emptyContent={t('table.noToolsAvailable')}
      maxHeight={maxHeight}
    />
  )
}
