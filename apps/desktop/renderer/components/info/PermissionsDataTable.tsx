/*
 * Lists permission rules with their access, type, pattern and comment. The rows arrive flat and
 * are passed on as they are; this code defines the columns and the texts, and TableWithFullscreen
 * does the rest.
 */
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { recordColumns } from '@/components/ui/record-table/record-columns'
import { Info_Badge, Info_StatusBadge } from './Info_Badge'
import { PatternBadge } from './PatternBadge'
import { Absent, CutText, REST, sortable } from './table-cells'
import { TableWithFullscreen } from './TableWithFullscreen'

/**
 * Info_StatusBadge takes these values as they are, so a new one also needs an entry among its
 * statuses to compile.
 */
export type PermissionAccess = 'allowed' | 'blocked'
export type PermissionType = 'tool' | 'bash' | 'api' | 'mcp'

export interface PermissionRow {
  access: PermissionAccess
  type: PermissionType
  pattern: string
  comment?: string | null
}

export interface PermissionsDataTableProps {
  data: PermissionRow[]
  /**
   * For lists where the type would be the same throughout or is told elsewhere.
   */
  hideTypeColumn?: boolean
  searchable?: boolean
  maxHeight?: number
  fullscreen?: boolean
  fullscreenTitle?: string
}

const column = recordColumns<PermissionRow>()

/** What the agent may do with a source without asking. */
export function PermissionsDataTable(props: PermissionsDataTableProps) {
  const { data, hideTypeColumn = false, searchable, maxHeight = 400, fullscreen } = props
  const { t } = useTranslation()
  // The type column is spread in as a list of one or none, so the others keep their order.
  // hideTypeColumn must stay in the dependencies, or toggling it would leave the old columns.
  const columns = useMemo(
    () => [
      column.accessor('access', {
        header: sortable(t('table.access')),
        cell: ({ row }) => <Info_StatusBadge status={row.original.access} />,
        minSize: 80,
      }),
      ...(hideTypeColumn
        ? []
        : [
            column.accessor('type', {
              header: sortable(t('common.type')),
              // The type is not translated; CSS capitalises its first letter, so bash reads Bash
              // and mcp reads Mcp.
              cell: ({ row }) => (
                <Info_Badge color="muted" className="capitalize">
                  {row.original.type}
                </Info_Badge>
              ),
              minSize: 80,
            }),
          ]),
      column.accessor('pattern', {
        header: sortable(t('table.pattern')),
        // Wider than in the table of label rules: up to 240px, with a tooltip from 30 characters.
        cell: ({ row }) => <PatternBadge pattern={row.original.pattern} maxWidth={240} cutFrom={30} />,
        minSize: 100,
      }),
      column.accessor('comment', {
        header: t('table.comment'),
        // Null, undefined and an empty comment all show the placeholder.
        cell: ({ row }) => (row.original.comment ? <CutText text={row.original.comment} /> : <Absent />),
        meta: REST,
      }),
    ],
    [t, hideTypeColumn],
  )
  // A searchable of true becomes an object that names no column, so the search covers the table as
  // a whole.
  return (
    <TableWithFullscreen
      columns={columns}
      data={data}
      searchable={searchable && { placeholder: t('table.searchPatterns') }}
      emptyContent={t('table.noPermissionsConfigured')}
      maxHeight={maxHeight}
      fullscreen={fullscreen}
      title={props.fullscreenTitle ?? t('settings.permissions.title')}
      subtitle={t('table.ruleCount', { count: data.length })}
    />
  )
}
