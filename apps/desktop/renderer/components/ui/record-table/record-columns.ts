/*
 * Sets up the one collection of table features that record tables run on, and derives the types of
 * columns, rows and tables from it. Column definitions and the table share these types, so a
 * definition can only use what the table supports.
 */
import {
  columnFilteringFeature,
  columnResizingFeature,
  columnSizingFeature,
  createColumnHelper,
  createExpandedRowModel,
  createFilteredRowModel,
  createPaginatedRowModel,
  createSortedRowModel,
  filterFn_includesString,
  globalFilteringFeature,
  metaHelper,
  rowExpandingFeature,
  rowPaginationFeature,
  rowSortingFeature,
  sortFn_alphanumeric,
  sortFn_datetime,
  sortFn_text,
  tableFeatures,
  type Column,
  type ColumnDef,
  type ColumnHelper,
  type Row,
  type RowData,
  type Table,
} from '@tanstack/react-table'

/**
 * Travels in a column's `meta`; the record table turns it into cell styles, and a width that the
 * user has dragged goes before it.
 */
export interface ColumnLook {
  /** Takes all the width that the other columns leave. */
  fillWidth?: boolean
  /** Clips what doesn't fit. */
  truncate?: boolean
  /** A length as CSS writes it. */
  maxWidth?: string
}

/**
 * A feature's methods and state exist only if it is listed, and filtering, sorting, expanding and
 * paging each need their row model besides. A column can name a filter or sort function by text
 * only if it is registered here, as with 'includesString'.
 */
export const recordTableFeatures = tableFeatures({
  columnFilteringFeature,
  globalFilteringFeature,
  filteredRowModel: createFilteredRowModel(),
  filterFns: { includesString: filterFn_includesString },
  rowSortingFeature,
  sortedRowModel: createSortedRowModel(),
  sortFns: { alphanumeric: sortFn_alphanumeric, datetime: sortFn_datetime, text: sortFn_text },
  columnSizingFeature,
  columnResizingFeature,
  rowExpandingFeature,
  expandedRowModel: createExpandedRowModel(),
  rowPaginationFeature,
  paginatedRowModel: createPaginatedRowModel(),
  columnMeta: metaHelper<ColumnLook>(),
})

type Features = typeof recordTableFeatures

export type RecordTableColumn<T extends RowData> = Column<Features, T>
export type RecordTableRow<T extends RowData> = Row<Features, T>
export type RecordTableController<T extends RowData> = Table<Features, T>
/** The values of different columns have nothing in common. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type RecordColumn<T extends RowData> = ColumnDef<Features, T, any>

export const recordColumns = <T extends RowData>(): ColumnHelper<Features, T> =>
  createColumnHelper<Features, T>()
