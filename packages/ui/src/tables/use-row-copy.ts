import { useEffect, type ClipboardEvent, type RefObject } from 'react'
import type { Copied } from '../lib/copy-with-sheet'
import { copyWithTables } from './copy-with-tables'
import { findMarkedCells, HEADER, readMarkedRows, tableContents } from './marked-cells'
import { toSheet, toSheetCells } from './sheet-cells'
import { tellsFigure } from './sheet-marks'
import type { TableColumn, TableData, TableRow } from './table-types'
import { formatCell, toText } from './table-values'
import { dependsOnLanguage } from './written-figures'

function copyCells({ columns, rows, hasHeader }: TableData & { hasHeader: boolean }): Copied {
  return {
    text: toText(columns, rows, { hasHeader }),
    sheet: toSheet(columns, rows, hasHeader),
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
  if (text !== shown) return { text }
  const sheet = toSheetCells(cells.columns, row, false, language)
  // Of a text with several lines, spreadsheets would make several cells.
  const needsCell = text.includes('\n') || (dependsOnLanguage(text) && tellsFigure(sheet))
  return { text, sheet: needsCell ? sheet : undefined }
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
  return onCopy
}
