import { useRef, type ClipboardEvent, type KeyboardEvent, type PointerEvent } from 'react'
import { toSheetCells } from './sheet-cells'
import type { TableColumn, TableRow } from './table-types'
import { formatCell, toText } from './table-values'

interface Place {
  /** Among all rows. */
  row: number
  column?: number
}

const HEADER = -1
/** More would take hundreds of megabytes. */
const MOST_SHEET_CELLS = 1_000_000

const elementOf = (node: EventTarget | null) =>
  node instanceof Text ? node.parentElement : (node as Element)

/** None outside of the table. */
function findPlace(node: EventTarget | null): Place | undefined {
  const element = node instanceof Node ? elementOf(node) : null
  if (element?.closest('thead')) return { row: HEADER }
  const row = element?.closest('tr')?.getAttribute('data-row')
  const column = element?.closest('td')?.getAttribute('data-column')
  return row ? { row: Number(row), column: column ? Number(column) : undefined } : undefined
}

/** Who pulls a scrollbar, orders the rows or opens a menu marks nothing else. */
function keepsMarked(event: PointerEvent<HTMLElement>): boolean {
  const { currentTarget: box, button, ctrlKey, clientX, clientY } = event
  const target = event.target as Element
  const { left, top } = box.getBoundingClientRect()
  if (target === box) return clientX - left > box.clientWidth || clientY - top > box.clientHeight
  if (target.closest('button')) return true
  return (button === 2 || ctrlKey) && Boolean(getSelection()?.containsNode(target, true))
}

/**
 * Where a selection ends that began in the table. Who pulls beyond the edge of a long one to scroll it marks up to the
 * row that is in view there: the browser would mark what stands around the table, and copy that.
 */
function findEnd(
  box: HTMLElement,
  from: Place,
  { target, clientY }: globalThis.PointerEvent,
): Place | undefined {
  const selection = getSelection()
  const inTable = [target as Node, selection?.focusNode ?? null].filter((node) => box.contains(node))
  const end = inTable.map(findPlace).find(Boolean)
  if (end || box.scrollHeight <= box.clientHeight) return end
  const top = box.querySelector('thead')!.getBoundingClientRect().bottom
  const bottom = box.getBoundingClientRect().top + box.clientHeight
  const inView = [...box.querySelectorAll('[data-row]')].filter((row) => {
    const place = row.getBoundingClientRect()
    return place.bottom > top && place.top < bottom
  })
  const row = inView.find((row) => row.getBoundingClientRect().bottom > clientY) ?? inView.at(-1)
  const to = findPlace(row ?? null)
  if (!row || !to) return undefined
  const start = box.querySelector(`[data-row="${from.row}"]`) ?? box.querySelector('tbody')!
  const isUpwards = to.row < from.row
  const [startAt, endAt] = isUpwards ? [start.childNodes.length, 0] : [0, row.childNodes.length]
  box.focus({ preventScroll: true })
  selection?.setBaseAndExtent(start, startAt, row, endAt)
  return to
}

/** Where in its cell's text the selection begins, and how much of it is selected. */
function findMarkedPart(): [start: number, length: number] | undefined {
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined
  const cell = range && elementOf(range.startContainer)?.closest('td')
  if (!cell) return undefined
  const before = document.createRange()
  before.setStart(cell, 0)
  before.setEnd(range.startContainer, range.startOffset)
  return [before.toString().length, range.toString().length]
}

/**
 * Copies the values as they are: of several rows all cells, of one row those that are selected, of one cell the marked
 * text. The browser would copy what it shows: without blanks and lines, and of long tables only the rows in view.
 */
export function useRowCopy(columns: TableColumn[], rows: TableRow[], language: string) {
  const selected = useRef<[from: Place, to: Place]>(undefined)

  const copyMarked = ({ row, column = 0 }: Place): { text?: string; sheet?: string } => {
    const [start, length] = findMarkedPart() ?? [0, 0]
    const value = rows[row]?.[columns[column]!.key]
    if (length === 0 || value === null || value === undefined) return {}
    const shown = formatCell(value, columns[column]!, language)
    const text = shown.slice(start, start + length)
    // Of a text with several lines, spreadsheets would make several cells.
    const isOneCell = text === shown && text.includes('\n')
    return { text, ...(isOneCell && { sheet: toSheetCells([columns[column]!], [rows[row]!], false) }) }
  }

  const copyCells = (columns: TableColumn[], rows: TableRow[], hasHeader: boolean) => ({
    text: toText(columns, rows, { hasHeader }),
    sheet:
      columns.length * rows.length > MOST_SHEET_CELLS ? undefined : toSheetCells(columns, rows, hasHeader),
  })

  const copySelected = ([from, to]: [Place, Place]): { text?: string; sheet?: string } => {
    const first = Math.min(from.row, to.row)
    const last = Math.max(from.row, to.row)
    if (last === HEADER || (first === last && getSelection()?.isCollapsed)) return {}
    if (first !== last || from.column === undefined || to.column === undefined) {
      return copyCells(columns, rows.slice(Math.max(first, 0), last + 1), first === HEADER)
    }
    if (from.column === to.column) return copyMarked(from)
    const [left, right] = [from.column, to.column].toSorted((a, b) => a - b)
    return copyCells(columns.slice(left, right! + 1), rows.slice(first, first + 1), false)
  }

  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      if (keepsMarked(event)) return
      // With Shift, the selection grows from where it began.
      const from = event.shiftKey ? selected.current?.[0] : findPlace(event.target)
      const box = event.currentTarget
      const listening = new AbortController()
      const finish = (event: globalThis.PointerEvent) => {
        listening.abort()
        // Whoever drags marked text away marks nothing else.
        if (event.type === 'pointercancel') return
        const to = from && findEnd(box, from, event)
        selected.current = to && [from, to]
      }
      window.addEventListener('pointerup', finish, listening)
      window.addEventListener('pointercancel', finish, listening)
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      if (event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      const table = event.currentTarget.querySelector('table')
      if (table) getSelection()?.selectAllChildren(table)
      selected.current = [{ row: HEADER }, { row: rows.length - 1 }]
    },
    // By now the browser has moved the selection's end.
    onKeyUp: ({ key, shiftKey }: KeyboardEvent) => {
      const to = shiftKey || key === 'Shift' ? findPlace(getSelection()?.focusNode ?? null) : undefined
      if (to && selected.current) selected.current = [selected.current[0], to]
    },
    onCopy: (event: ClipboardEvent) => {
      const { text, sheet } = selected.current ? copySelected(selected.current) : {}
      if (text === undefined) return
      event.preventDefault()
      event.clipboardData.setData('text/plain', text)
      if (sheet) event.clipboardData.setData('text/html', sheet)
    },
  }
}
