import type { ClipboardEvent } from 'react'
import { languageOf } from '../lib/shown-language'
import { findTableDecimals } from '../tables/copy-with-tables'
import { toSheetCells } from '../tables/sheet-cells'
import { toText } from '../tables/table-values'
import { cleanCopy } from '../tables/copied-part'
import { dependsOnLanguage } from '../tables/written-figures'

/** What of an element's text the selection holds. */
function getSelectedText(selected: Range, element: Element): string {
  if (!selected.intersectsNode(element)) return ''
  const part = document.createRange()
  part.selectNodeContents(element)
  if (selected.compareBoundaryPoints(Range.START_TO_START, part) > 0) {
    part.setStart(selected.startContainer, selected.startOffset)
  }
  if (selected.compareBoundaryPoints(Range.END_TO_END, part) < 0) {
    part.setEnd(selected.endContainer, selected.endOffset)
  }
  return part.toString().trim()
}

function readCell(cell: Element): string | undefined {
  const copy = cell.cloneNode(true) as Element
  cleanCopy(copy)
  return copy.textContent || undefined
}

/** From the first to the last that the selection reaches. */
function pickSelected<Item extends Element>(selected: Range, items: Iterable<Item>): Item[] {
  const all = [...items]
  const isSelected = (item: Item) => getSelectedText(selected, item) !== ''
  return all.slice(Math.max(0, all.findIndex(isSelected)), all.findLastIndex(isSelected) + 1)
}

/**
 * Copies of several rows all cells, and of one row those that are selected. The browser would leave out the cells before
 * the selection's start, so that the first row's figures got under other columns.
 */
export function copyTableCells(event: ClipboardEvent<HTMLElement>): void {
  const selection = getSelection()
  const table = event.currentTarget.querySelector('table')
  if (!table || !selection?.rangeCount) return
  const selected = selection.getRangeAt(0)
  // More than the table is copied as a text with all that belongs to it.
  if (getSelectedText(selected, table).length < selected.toString().trim().length) return
  const rows = pickSelected(selected, table.rows)
  const cells = rows.map((row) => (rows.length > 1 ? [...row.cells] : pickSelected(selected, row.cells)))
  const [first, ...others] = cells.flat()
  if (!first) return
  const decimals = findTableDecimals(table, languageOf(table))
  if (others.length === 0) {
    const text = first.textContent.trim()
    const isWhole = getSelectedText(selected, first) === text
    if (!isWhole || !dependsOnLanguage(text) || !decimals[first.cellIndex]) return
  }
  const texts = cells.map((row) => ({ ...row.map(readCell) }))
  const columns = cells[0]!.map(({ cellIndex }, i) => ({
    key: String(i),
    label: '',
    type: 'text' as const,
    decimal: decimals[cellIndex],
  }))
  event.preventDefault()
  event.clipboardData.setData('text/plain', toText(columns, texts, { hasHeader: false }))
  event.clipboardData.setData('text/html', toSheetCells(columns, texts, false))
}
