/**
 * Draws a column's title as a button that sorts ascending, or descending if it is ascending
 * already, so clicks alternate between the two and never return to unsorted.
 */
interface SortableColumn {
  getIsSorted: () => false | 'asc' | 'desc'
  toggleSorting: (isDescending: boolean) => void
}

/** Heads a column by which the table can be sorted. */
export function SortableHeader({ column, title }: { column: SortableColumn; title: string }) {
  return (
    <button
      type="button"
      onClick={() => column.toggleSorting(column.getIsSorted() === 'asc')}
      className="-mx-1.5 flex w-[calc(100%+12px)] rounded-sm px-1.5 py-1 text-left transition-colors hover:bg-foreground/6 hover:text-foreground"
    >
      {title}
    </button>
  )
}
