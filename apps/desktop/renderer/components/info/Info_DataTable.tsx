/*
 * Wraps RecordTable with a search field, a height limit, and states for loading and failure. The
 * typed text is held here and handed down as a filter, either for one named column or for the
 * whole table. While loading or failed, a centred message stands in place of both the field and
 * the table.
 */
import { Input } from '@lumet/ui/controls/Input'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Search } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { RecordColumn } from '@/components/ui/record-table/record-columns'
import { RecordTable } from '@/components/ui/record-table/RecordTable'
import { explainSourceError } from './authentication-hint'

/** Some servers offer thousands of tools. */
const PAGE_SIZE = 200

export interface Info_DataTableProps<T extends object> {
  columns: RecordColumn<T>[]
  data: T[]
  /** In all columns, unless a column is named. */
  searchable?: boolean | { placeholder?: string; column?: string }
  /** In pixels; the table scrolls within. */
  maxHeight?: number
  loading?: boolean
  error?: string
  emptyContent?: ReactNode
  /** Stays over the top right corner. */
  floatingAction?: ReactNode
  /**
   * Giving this makes the table a tree and turns paging off. Without it, rows come in pages of
   * 200, so 450 records make three.
   */
  getSubRows?: (record: T) => T[] | undefined
}

export function Info_DataTable<T extends object>(props: Info_DataTableProps<T>) {
  const { searchable, loading, error } = props
  const { t } = useTranslation()
  // Declared before the early return, as hooks must run in the same order on every render. The
  // typed text therefore also survives a reload.
  const [text, setText] = useState('')
  // Loading wins over an error, so a retry shows the spinner even if the old error is still set.
  // An empty error string counts as none.
  if (loading || error) {
    return (
      <div className="grid justify-items-center px-4 py-8 text-center text-sm text-muted-foreground">
        {loading ? <Spinner /> : explainSourceError(error!, t('sourceInfo.authenticateToViewData'))}
      </div>
    )
  }
  // A plain true yields an empty object here, hence the common placeholder and no column, and the
  // text filters globally.
  const { placeholder = t('common.search'), column } = typeof searchable === 'object' ? searchable : {}
  // The group name is what FullscreenButton's hover style looks for, so a floating action appears
  // when the pointer is anywhere over the table or its search field. The field stays outside the
  // scrolling box and so remains in view.
  return (
    <div className="group/fullscreen">
      {searchable && (
        <label className="flex items-center gap-2 border-b px-3 text-muted-foreground">
          <Search className="size-3.5 shrink-0" />
          <Input
            type="search"
            value={text}
            placeholder={placeholder}
            aria-label={placeholder}
            onChange={(event) => setText(event.target.value)}
            className="h-9 border-0 bg-transparent px-0 outline-none"
          />
        </label>
      )}
      <div className="relative">
        {props.floatingAction && (
          <div className="absolute top-2.5 right-1.5 z-sticky">{props.floatingAction}</div>
        )}
        <div className="overflow-auto" style={{ maxHeight: props.maxHeight }}>
          <RecordTable
            noBorder
            noWrapper
            columns={props.columns}
            data={props.data}
            getSubRows={props.getSubRows}
            emptyContent={props.emptyContent}
            pagination={!props.getSubRows}
            pageSize={PAGE_SIZE}
            {...(column ? { filterColumn: column, filterValue: text } : { globalFilter: text })}
          />
        </div>
      </div>
    </div>
  )
}
