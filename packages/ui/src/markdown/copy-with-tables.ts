import type { ClipboardEvent } from 'react'
import { readWrittenCells, wrapSheet } from '../tables/sheet-cells'
import { cleanCopy } from './copied-part'

const elementOf = (node: Node) => (node instanceof Element ? node : node.parentElement)

/** With whole rows at both ends: figures of half a row would get under other columns. */
function getWholeRows(selected: Range): Range {
  const range = selected.cloneRange()
  const [first, last] = [range.startContainer, range.endContainer].map((node) =>
    elementOf(node)?.closest('.markdown-table tr'),
  )
  if (first) range.setStartBefore(first)
  if (last) range.setEndAfter(last)
  return range
}

function markCells(table: HTMLTableElement): void {
  const rows = [...table.rows].map((row) => [...row.cells])
  const read = readWrittenCells(rows.map((cells) => cells.map(({ textContent }) => textContent)))
  table.setAttribute('border', '1')
  for (const cell of rows.flat()) {
    const text = cell.textContent
    const tag = cell.localName
    if (text) cell.outerHTML = `<${tag}${read(text, text)}>${cell.innerHTML}</${tag}>`
  }
}

/**
 * Copies a text together with its tables, whose codes and figures spreadsheets would change as the browser writes them.
 * A table alone copies itself.
 */
export function copyWithTables(event: ClipboardEvent<HTMLElement>): void {
  const selection = getSelection()
  if (event.isDefaultPrevented() || !selection?.rangeCount) return
  const selected = selection.getRangeAt(0)
  if (elementOf(selected.commonAncestorContainer)?.closest('.markdown-table')) return
  const copy = document.createElement('div')
  copy.append(getWholeRows(selected).cloneContents())
  const tables = copy.querySelectorAll<HTMLTableElement>('.markdown-table table')
  if (tables.length === 0) return
  cleanCopy(copy)
  tables.forEach(markCells)
  event.preventDefault()
  event.clipboardData.setData('text/plain', selection.toString())
  event.clipboardData.setData('text/html', wrapSheet(copy.innerHTML))
}
