import type { RecordTableColumn } from '@/components/ui/record-table/record-columns'
import { SortableHeader } from '@/components/ui/record-table/SortableHeader'

/** For columns by which a table can be sorted. */
export const sortable = (title: string) =>
  function Header({ column }: { column: Pick<RecordTableColumn<object>, 'getIsSorted' | 'toggleSorting'> }) {
    return <SortableHeader column={column} title={title} />
  }

/** The last column: it takes the room that is left, and its text is cut there. */
export const REST = { fillWidth: true, truncate: true }

export function Absent() {
  return <span className="text-faint-foreground">—</span>
}

export function CutText({ text }: { text: string }) {
  return (
    <span className="block truncate text-muted-foreground" title={text}>
      {text}
    </span>
  )
}
