import { languageOf } from '../lib/shown-language'
import { findColumnDecimals } from './column-decimals'
import { DRAWN, cleanCopy, writeDrawn } from './copied-part'
import { readMarkedRows } from './marked-cells'
import { fitsSheet, toSheetTable, wrapSheet } from './sheet-cells'
import { createCellMarker, keepDecimals } from './sheet-marks'
import type { TableColumn, TableRow } from './table-types'
import { formatCell, toText } from './table-values'
import { findUsualDecimal } from './usual-decimal'

const elementOf = (node: Node) => (node instanceof Element ? node : node.parentElement)

/** With whole rows and formulas at both ends: figures of half a row would get under other columns. A task marked from its first word on has its box. */
function getWholeParts(selected: Range): Range {
  const range = selected.cloneRange()
  const isInCell = elementOf(range.commonAncestorContainer)?.closest('td, th')
  const parts = isInCell ? ['.katex'] : ['.markdown-table tr', '.katex']
  const [first, last] = [range.startContainer, range.endContainer].map((node) =>
    parts.map((part) => elementOf(node)?.closest(part)).find(Boolean),
  )
  const task = elementOf(range.startContainer)?.closest('.task-list-item')
  if (first) range.setStartBefore(first)
  else if (task) {
    const before = range.cloneRange()
    before.setStart(task, 0)
    before.setEnd(range.startContainer, range.startOffset)
    if (!before.toString().trim()) range.setStart(task, 0)
  }
  if (last) range.setEndAfter(last)
  return range
}

/** How the columns of an answer's table write decimals. */
export function findTableDecimals(table: HTMLTableElement, language: string) {
  const rows = [...table.rows].map((row) => [...row.cells].map(({ textContent }) => textContent))
  const columns = rows[0]?.map((_, i) => rows.map((texts) => texts[i] ?? '')) ?? []
  return findColumnDecimals(columns, findUsualDecimal(language))
}

function markCells(table: HTMLTableElement, language: string): void {
  const rows = [...table.rows].map((row) => [...row.cells])
  const markers = findTableDecimals(table, language).map((decimal, i) => {
    const texts = rows.map((cells) => cells[i]?.textContent)
    const mark = createCellMarker(texts, decimal)
    return (text: string) => keepDecimals(mark(text, text), text, decimal ?? '.')
  })
  table.setAttribute('border', '1')
  for (const [i, cell] of rows.flatMap((cells) => [...cells.entries()])) {
    const text = cell.textContent
    const tag = cell.localName
    if (text) cell.outerHTML = `<${tag}${markers[i]?.(text) ?? ''}>${cell.innerHTML}</${tag}>`
  }
}

/** In a mail, nobody wants to read 0.629004874624 for 62.9%. */
const asShown = (columns: TableColumn[], rows: readonly TableRow[], language: string): TableRow[] =>
  rows.map((row) =>
    Object.fromEntries(columns.map((column) => [column.key, formatCell(row[column.key], column, language)])),
  )

/** The marked text, with all rows of tables that draw only those in view. */
function readText(selection: Selection, marked: Range, tables: Element[]): string {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
  // Only of a selection does the browser say how its text looks, with its lines.
  const readBetween = (between: Range) => {
    selection.removeAllRanges()
    selection.addRange(between)
    return selection.toString().replace(/^\n+|\n+$/g, '')
  }
  const rest = marked.cloneRange()
  const texts = tables.flatMap((table) => {
    const before = rest.cloneRange()
    before.setEndBefore(table)
    const text = readBetween(before)
    const { columns, rows, hasHeader } = readMarkedRows(table, marked)
    rest.setStartAfter(table)
    return [text, toText(columns, asShown(columns, rows, languageOf(table)), { hasHeader })]
  })
  texts.push(readBetween(rest))
  selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset)
  return texts.filter(Boolean).join('\n')
}

/** Reads a text while what is drawn in it stands there in signs. */
function readWithDrawn(around: Element, marked: Range, read: () => string): string {
  const undo = [...around.querySelectorAll<HTMLElement>(DRAWN)]
    .filter((part) => marked.intersectsNode(part))
    .map((part) => {
      const written = new Text(writeDrawn(part))
      part.before(written)
      part.style.display = 'none'
      return () => {
        written.remove()
        part.style.removeProperty('display')
      }
    })
  const text = read()
  for (const each of undo) each()
  return text
}

const findLongTables = (around: Element, marked: Range) =>
  [...around.querySelectorAll('.data-table')].filter((table) => marked.intersectsNode(table))

function cloneMarked(around: Element, marked: Range): HTMLElement {
  const copy = document.createElement('div')
  copy.append(marked.cloneContents())
  // The numbers of a list and the lines of a code come from what is around them.
  const frame =
    around.matches('ol, ul, .code-lines, .code-chunk') && around.closest('ol, ul, pre')?.cloneNode()
  if (frame instanceof Element) {
    frame.append(...copy.childNodes)
    copy.append(frame)
  }
  return copy
}

/** Makes of a copied part what other programs take in place of its text, unless it has too many cells. */
function toDocument(copy: HTMLElement, marked: Range, longTables: Element[], language: string) {
  const contents = longTables.map((table) => readMarkedRows(table, marked))
  if (!contents.every(({ columns, rows }) => fitsSheet(columns, rows))) return undefined
  const tables = copy.querySelectorAll<HTMLTableElement>('.markdown-table table')
  cleanCopy(copy)
  tables.forEach((table) => markCells(table, language))
  copy.querySelectorAll('.data-table').forEach((table, i) => {
    const { columns, rows, hasHeader } = contents[i]!
    table.innerHTML = toSheetTable(columns, rows, hasHeader, language)
  })
  return wrapSheet(copy.innerHTML)
}

/** Of a closed section, a part would be missing; the lines of a diff would lose their signs, and removed ones read as valid. */
const NOT_WHOLE = '.markdown-section > [aria-expanded=false], .diff'

/** A whole text as the page shows it, for word processors, if all that it says is in there. */
export function copyShown(text: Element): string | undefined {
  if (text.querySelector(NOT_WHOLE)) return undefined
  const whole = document.createRange()
  whole.selectNodeContents(text)
  return toDocument(cloneMarked(text, whole), whole, findLongTables(text, whole), languageOf(text))
}

/**
 * Copies a text together with its formulas, and with its tables, whose codes and figures spreadsheets would change as the
 * browser writes them, and of which it has only the rows in view. A table alone copies itself.
 */
export function copyWithTables(event: ClipboardEvent): void {
  const selection = getSelection()
  if (event.defaultPrevented || !event.clipboardData || !selection || selection.isCollapsed) return
  const selected = selection.getRangeAt(0)
  // Also a single sign of a formula is copied as it is.
  if (selected.commonAncestorContainer instanceof Text) return
  const marked = getWholeParts(selected)
  const around = elementOf(marked.commonAncestorContainer)
  if (!around || around.closest('.data-table')) return
  const longTables = findLongTables(around, marked)
  const copy = cloneMarked(around, marked)
  const hasTables = longTables.length > 0 || copy.querySelector('.markdown-table table')
  // As the browser copies paragraphs, with all styles of the page, some word processors draw a box around each.
  const hasParagraphs =
    around.closest('.markdown, td, th')?.matches('.markdown') || copy.querySelector('.markdown')
  if (!hasParagraphs && !hasTables && !copy.querySelector(DRAWN)) return
  const text = readWithDrawn(around, marked, () => readText(selection, marked, longTables))
  event.preventDefault()
  event.clipboardData.setData('text/plain', text)
  const shown = toDocument(copy, marked, longTables, languageOf(around))
  if (shown !== undefined) event.clipboardData.setData('text/html', shown)
}
