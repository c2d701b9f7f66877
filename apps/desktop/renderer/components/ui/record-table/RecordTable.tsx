/*
 * Renders records as a table that can be sorted, searched, paged, opened as a tree and given other
 * column widths by dragging. The table library holds most of the state; only which rows are open
 * is held here, once for searching and once for the rest of the time. Search texts come in as
 * props, and effects copy them into the table after a render. The rows drawn are then what the
 * library's row model leaves after filtering, sorting, expanding and paging. A caller can also get
 * hold of the table itself and drive it directly.
 */
import { cn } from '@lumet/ui/lib/cn'
import { useTable, type ExpandedState, type Header, type RowData } from '@tanstack/react-table'
import { useEffect, useEffectEvent, useState, type CSSProperties, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { PagingBar } from './PagingBar'
import {
  recordTableFeatures,
  type RecordColumn,
  type RecordTableColumn,
  type RecordTableController,
} from './record-columns'

export interface RecordTableProps<T extends RowData> {
  /** The same array for as long as nothing in it changes, like the records. */
  columns: RecordColumn<T>[]
  data: T[]
  /** Searched for in all columns with a value. */
  globalFilter?: string
  /** The one column that `filterValue` is searched for in. */
  filterColumn?: string
  /**
   * Undefined together with a `filterColumn` clears the column filters; without a `filterColumn`
   * it has no effect.
   */
  filterValue?: string
  emptyContent?: ReactNode
  /**
   * Called from an effect that depends on this function alone, so it should stay the same function
   * between renders: a new one each time is called again after each render.
   */
  onTableReady?: (table: RecordTableController<T>) => void
  noBorder?: boolean
  /** The caller lets it scroll. */
  noWrapper?: boolean
  pagination?: boolean
  /**
   * Goes into the table's initial state alone, so changing it later doesn't by itself resize the
   * pages.
   */
  pageSize?: number
  /** Makes a tree of the records. */
  getSubRows?: (record: T) => T[] | undefined
  /**
   * Read on the first render only, and of use only together with `getSubRows`.
   */
  defaultExpanded?: boolean
}

/** A list of records to read, sort and search. For the rows of a query there is `DataTable`. */
export function RecordTable<T extends RowData>(props: RecordTableProps<T>) {
  const { columns, data, globalFilter, filterColumn, filterValue, getSubRows, onTableReady } = props
  const { pagination = false, pageSize = 50, defaultExpanded = true } = props
  const { t } = useTranslation()
  // An empty text counts as no search, and so does a `filterValue` without its column.
  const isSearching = !!globalFilter || !!(filterColumn && filterValue)
  // For the library `true` means that all rows are open, and an empty object that none is.
  const [expanded, setExpanded] = useState<ExpandedState>(getSubRows && defaultExpanded ? true : {})
  // What a search finds is seen, also below records that were closed before.
  const [expandedInSearch, setExpandedInSearch] = useState<ExpandedState>(true)
  // Filtering starts from the leaves, so a record that doesn't match stays as long as one below it
  // does. Paging is switched off through `manualPagination`, which makes the library hand out all
  // rows and leave `pageSize` aside. The two expansion states swap together with their setters:
  // what is opened or closed during a search is forgotten by the normal view, which comes back as
  // it was.
  const table = useTable({
    features: recordTableFeatures,
    columns,
    data,
    getSubRows,
    filterFromLeafRows: true,
    // Looks through the records, nested ones included, until one has a text or number in the
    // column. Judging by the first record alone would leave out a column whose first value is null
    // and whose second is 'abc'.
    getColumnCanGlobalFilter: ({ id, table }) =>
      table.getCoreRowModel().flatRows.some((row) => isText(row.getValue(id))),
    defaultColumn: { filterFn: 'includesString' },
    enableMultiSort: false,
    columnResizeMode: 'onChange',
    manualPagination: !pagination,
    initialState: { pagination: { pageIndex: 0, pageSize } },
    state: { expanded: isSearching ? expandedInSearch : expanded },
    onExpandedChange: isSearching ? setExpandedInSearch : setExpanded,
  })

  // Effect events see the latest `table` without being a dependency, so the effects below run when
  // their texts change and not whenever the table does.
  const search = useEffectEvent((text: string) => table.setGlobalFilter(text))
  useEffect(() => {
    // Undefined leaves alone a search that the caller has set through the table itself; an empty
    // text is passed on and ends the search.
    if (globalFilter !== undefined) search(globalFilter)
  }, [globalFilter])
  // Replaces the whole list of column filters, so one set elsewhere on another column is dropped.
  const filter = useEffectEvent((id: string, value?: string) =>
    table.setColumnFilters(value === undefined ? [] : [{ id, value }]),
  )
  useEffect(() => {
    if (filterColumn) filter(filterColumn, filterValue)
  }, [filterColumn, filterValue])
  const getTable = useEffectEvent(() => table)
  useEffect(() => onTableReady?.(getTable()), [onTableReady])

  // These are the rows of the current page, with open sub-records among them.
  const { rows } = table.getRowModel()
  // Without paging the count is 1, which also hides the bar. The table counts pages from 0 and the
  // bar from 1, hence the +1 and -1 where they meet: index 2 is shown as page 3, and a click on
  // next asks for page 4, which becomes index 3.
  const pageCount = pagination ? table.getPageCount() : 1
  return (
    <div className={cn('w-full', !props.noBorder && 'overflow-hidden rounded-lg border')}>
      <div className={props.noWrapper ? 'contents' : 'overflow-x-auto'}>
        <table className="w-full text-sm">
          <thead className="sticky top-0 z-local bg-background-elevated text-left text-xs text-muted-foreground shadow-bottom-border-thin">
            {table.getHeaderGroups().map((group) => (
              <tr key={group.id}>
                {group.headers.map((header) => (
                  <th
                    key={header.id}
                    className="group/head relative h-8 px-3 font-medium whitespace-nowrap"
                    style={widthOf(header.column, table.state.columnSizing)}
                    aria-sort={SORT_NAMES[header.column.getIsSorted() || 'none']}
                  >
                    <table.FlexRender header={header} />
                    <ResizeHandle header={header} isResizing={header.column.getIsResizing()} />
                  </th>
                ))}
              </tr>
            ))}
          </thead>
          <tbody>
            {rows.map((row) => (
              <tr key={row.id} className="border-b border-border/60 last:border-0">
                {row.getAllCells().map((cell) => (
                  <td
                    key={cell.id}
                    className={cn(
                      'h-9 px-3 py-1.5',
                      cell.column.columnDef.meta?.truncate && 'overflow-hidden',
                    )}
                    style={widthOf(cell.column, table.state.columnSizing)}
                  >
                    <table.FlexRender cell={cell} />
                  </td>
                ))}
              </tr>
            ))}
            {rows.length === 0 && (
              <tr>
                <td colSpan={columns.length} className="h-24 px-3 text-center text-muted-foreground">
                  {props.emptyContent ?? t('table.noResults')}
                </td>
              </tr>
            )}
          </tbody>
        </table>
      </div>
      {pageCount > 1 && (
        <PagingBar
          total={table.getFilteredRowModel().rows.length}
          page={table.state.pagination.pageIndex + 1}
          pageCount={pageCount}
          onPageChange={(page) => table.setPageIndex(page - 1)}
        />
      )}
    </div>
  )
}

/**
 * An unsorted column gives `false`, which is looked up as `none`; its undefined leaves the
 * attribute out.
 */
const SORT_NAMES = { asc: 'ascending', desc: 'descending', none: undefined } as const

const isText = (value: unknown) => typeof value === 'string' || typeof value === 'number'

/** A column lies as its content wants, until its edge was dragged. */
function widthOf<T extends RowData>(
  column: RecordTableColumn<T>,
  dragged: Record<string, number>,
): CSSProperties {
  const { minSize, meta } = column.columnDef
  if (dragged[column.id] !== undefined) {
    // Asks the library instead of taking the recorded number, because `getSize` keeps to the
    // column's limits: dragged to 30 with a `minSize` of 60, it gives 60. All three widths are
    // set, as a table cell given only `width` may still grow or shrink with its content.
    const width = column.getSize()
    return { width, minWidth: width, maxWidth: width, overflow: 'hidden' }
  }
  return {
    minWidth: minSize,
    // With no width of its own the text in it can be cut.
    maxWidth: meta?.maxWidth ?? (meta?.fillWidth && meta.truncate ? 0 : undefined),
    width: meta?.fillWidth ? '100%' : undefined,
  }
}

interface ResizeHandleProps<T extends RowData> {
  header: Header<typeof recordTableFeatures, T>
  isResizing: boolean
}

function ResizeHandle<T extends RowData>({ header, isResizing }: ResizeHandleProps<T>) {
  const { column, table } = header.getContext()
  // Such a column has no handle, so it never gets a dragged width and keeps following its content.
  if (!column.getCanResize()) return null
  const start = (event: React.MouseEvent | React.TouchEvent) => {
    // From where it is seen, and not from a width that it never had.
    const width = event.currentTarget.parentElement!.getBoundingClientRect().width
    // Comes before the library's handler, which takes the starting size from the table. From here
    // on `widthOf` treats the column as dragged, even if the pointer never moves; the sizes of
    // other columns are carried over.
    table.setColumnSizing((sizes) => ({ ...sizes, [column.id]: width }))
    header.getResizeHandler()(event)
  }
  return (
    <div
      aria-hidden
      onMouseDown={start}
      onTouchStart={start}
      className={cn(
        'absolute inset-y-0 right-0 w-1 cursor-col-resize touch-none select-none',
        isResizing ? 'bg-accent' : 'opacity-0 hover:bg-foreground/20 hover:opacity-100',
      )}
    />
  )
}
