import { useRef, type ClipboardEvent, type KeyboardEvent, type PointerEvent } from 'react'
import type { TableColumn, TableRow } from './table-types'
import { toText } from './table-values'

const HEADER = -1

interface Drawn {
  start: number
  end: number
  hasAllColumns: boolean
}

/** The place among all rows of the one that holds the node; none outside of the table. */
function findRow(node: Node | null): number | undefined {
  const element = node instanceof Element ? node : node?.parentElement
  if (element?.closest('thead')) return HEADER
  const place = element?.closest('tr')?.getAttribute('data-row')
  return place ? Number(place) : undefined
}

/**
 * Copies all rows that are selected. Only those in view are in the page, and the browser would copy no others; where it
 * has them all, it does so itself.
 */
export function useRowCopy(columns: TableColumn[], rows: TableRow[], { start, end, hasAllColumns }: Drawn) {
  const selected = useRef<[first: number, last: number]>(undefined)
  return {
    onPointerDown: (event: PointerEvent) => {
      // With Shift, the selection grows from where it began.
      const from = event.shiftKey ? selected.current?.[0] : findRow(event.target as Element)
      selected.current = undefined
      const finish = () => {
        const to = findRow(getSelection()?.focusNode ?? null)
        if (from !== undefined && to !== undefined) selected.current = [from, to]
      }
      window.addEventListener('pointerup', finish, { once: true })
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      if (event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      const table = event.currentTarget.querySelector('table')
      if (table) getSelection()?.selectAllChildren(table)
      selected.current = [HEADER, rows.length - 1]
    },
    onCopy: (event: ClipboardEvent) => {
      if (!selected.current) return
      const first = Math.min(...selected.current)
      const last = Math.max(...selected.current)
      const isDrawn = Math.max(first, 0) >= start && last < end
      if (isDrawn && (hasAllColumns || first === last)) return
      event.preventDefault()
      const copied = rows.slice(Math.max(first, 0), last + 1)
      event.clipboardData.setData('text/plain', toText(columns, copied, { hasHeader: first === HEADER }))
    },
  }
}
