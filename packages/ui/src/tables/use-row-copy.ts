import {
  useEffect,
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
} from 'react'
import { copyWithTables } from './copy-with-tables'
import { findMarkedCells, findPlace, HEADER, readMarkedRows, tableContents } from './marked-cells'
import { toSheetCells } from './sheet-cells'
import type { TableColumn, TableData, TableRow } from './table-types'
import { formatCell, toText } from './table-values'

/** More would take hundreds of megabytes. */
const MOST_SHEET_CELLS = 1_000_000

type Anchor = [node: Node | null, offset: number]

/** The one at that height of those in view, or the nearest. */
function findRowAt(box: HTMLElement, y: number): Element | undefined {
  const top = box.querySelector('thead')!.getBoundingClientRect().bottom
  const bottom = box.getBoundingClientRect().top + box.clientHeight
  const inView = [...box.querySelectorAll('[data-row]')].filter((row) => {
    const place = row.getBoundingClientRect()
    return place.bottom > top && place.top < bottom
  })
  return inView.find((row) => row.getBoundingClientRect().bottom > y) ?? inView.at(-1)
}

const isLong = (box: HTMLElement) => box.scrollHeight > box.clientHeight

/**
 * Who pulls beside the rows, or beyond the edge of a long table to scroll it, marks up to the row at that height: the
 * browser would mark what stands around the table, and copy that.
 */
function endInTable(box: HTMLElement, [anchor, offset]: Anchor, y: number): void {
  const selection = getSelection()
  const table = box.querySelector('table')!
  if (!anchor || !table.contains(anchor) || !selection) return
  const { anchorNode, focusNode, focusOffset } = selection
  if (table.contains(focusNode)) {
    if (!table.contains(anchorNode)) selection.setBaseAndExtent(anchor, offset, focusNode!, focusOffset)
    return
  }
  const { top, bottom } = box.getBoundingClientRect()
  const row = isLong(box) || (y > top && y < bottom) ? findRowAt(box, y) : undefined
  if (!row) return
  const isUpwards = findPlace(row)!.row < (findPlace(anchor)?.row ?? HEADER)
  box.focus({ preventScroll: true })
  selection.setBaseAndExtent(anchor, offset, row, isUpwards ? 0 : row.childNodes.length)
}

/** Where a selection begins that is pulled from below the last row of a short table. */
function findAnchorBelow(box: HTMLElement, y: number): Anchor | undefined {
  const isScrollbar = y > box.getBoundingClientRect().top + box.clientHeight
  const row = isLong(box) || isScrollbar ? undefined : findRowAt(box, y)
  return row && [row, row.childNodes.length]
}

function onPointerDown({ currentTarget: box, target, clientY }: PointerEvent<HTMLElement>): void {
  const below = target === box ? findAnchorBelow(box, clientY) : undefined
  if (target === box && !below) return
  const listening = new AbortController()
  let anchor: Anchor | undefined
  // An editor over which the pointer comes makes the selection its own.
  const begin = () => {
    const { anchorNode = null, anchorOffset = 0 } = getSelection() ?? {}
    anchor ??= [anchorNode, anchorOffset]
  }
  const finish = ({ type, clientY }: globalThis.PointerEvent) => {
    listening.abort()
    const hasMarked = !below || getSelection()?.isCollapsed === false
    // Whoever drags marked text away marks nothing else.
    if (anchor && hasMarked && type !== 'pointercancel') endInTable(box, below ?? anchor, clientY)
  }
  window.addEventListener('pointermove', begin, listening)
  window.addEventListener('pointerup', finish, listening)
  window.addEventListener('pointercancel', finish, listening)
}

/** Of a click into the marked text the browser keeps no place from which a click with Shift could mark. */
function onClick({ target }: MouseEvent): void {
  setTimeout(() => {
    const selection = getSelection()
    if (selection?.rangeCount === 0) selection.collapse(target as Element, 0)
  })
}

function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
  if (event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey)) return
  event.preventDefault()
  const table = event.currentTarget.querySelector('table')
  if (table) getSelection()?.selectAllChildren(table)
}

interface Copied {
  text: string
  /** For spreadsheets. */
  sheet?: string
}

function copyCells({ columns, rows, hasHeader }: TableData & { hasHeader: boolean }): Copied {
  const isLarge = columns.length * rows.length > MOST_SHEET_CELLS
  return {
    text: toText(columns, rows, { hasHeader }),
    sheet: isLarge ? undefined : toSheetCells(columns, rows, hasHeader),
  }
}

/** Where in its cell's text the selection begins, and how much of it is selected. */
function findMarkedPart(cell: Element, marked: Range): [start: number, length: number] {
  const before = document.createRange()
  before.setStart(cell, 0)
  before.setEnd(marked.startContainer, marked.startOffset)
  return [before.toString().length, marked.toString().length]
}

/** Of several rows all cells, of one row those that are marked, of one cell the marked text. */
function copyMarked(box: Element, marked: Range, language: string): Copied | undefined {
  const [from, to] = findMarkedCells(box, marked)
  if (to.row === HEADER) return undefined
  if (from.row !== to.row || from.column === undefined || to.column === undefined) {
    return copyCells(readMarkedRows(box, marked))
  }
  const { columns, rows } = tableContents.get(box)!
  const row = rows.slice(from.row, from.row + 1)
  const cells = { columns: columns.slice(from.column, to.column + 1), rows: row, hasHeader: false }
  if (from.column !== to.column) return copyCells(cells)
  const column = columns[from.column]!
  const cell = box.querySelector(`[data-row="${from.row}"] [data-column="${from.column}"]`)!
  const [start, length] = findMarkedPart(cell, marked)
  const value = row[0]?.[column.key]
  if (length === 0 || value === null || value === undefined) return undefined
  const shown = formatCell(value, column, language)
  const text = shown.slice(start, start + length)
  // Of a text with several lines, spreadsheets would make several cells.
  const isOneCell = text === shown && text.includes('\n')
  return { text, sheet: isOneCell ? copyCells(cells).sheet : undefined }
}

/**
 * Copies the values as they are. The browser would copy what it shows: without blanks and lines, and of long tables only
 * the rows in view.
 */
export function useRowCopy(
  box: RefObject<HTMLElement | null>,
  columns: TableColumn[],
  rows: TableRow[],
  language: string,
) {
  useEffect(() => {
    if (box.current) tableContents.set(box.current, { columns, rows })
  }, [box, columns, rows])
  useEffect(() => {
    // Also of a text that begins elsewhere.
    const copy = (event: globalThis.ClipboardEvent) => copyWithTables(event)
    document.addEventListener('copy', copy)
    return () => document.removeEventListener('copy', copy)
  }, [])
  const onCopy = (event: ClipboardEvent<HTMLElement>) => {
    const selection = getSelection()
    const marked = selection?.isCollapsed === false ? selection.getRangeAt(0) : undefined
    if (!marked || !event.currentTarget.contains(marked.commonAncestorContainer)) return
    const copied = copyMarked(event.currentTarget, marked, language)
    if (!copied) return
    event.preventDefault()
    event.clipboardData.setData('text/plain', copied.text)
    if (copied.sheet) event.clipboardData.setData('text/html', copied.sheet)
  }
  return { onPointerDown, onClick, onKeyDown, onCopy }
}
