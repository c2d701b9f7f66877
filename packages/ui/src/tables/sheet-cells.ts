import { escapeHtml } from '@lumet/core/escape-html'
import { findColumnDecimals } from './column-decimals'
import { AS_TEXT, createCellMarker, keepDecimals, tellsFigure } from './sheet-marks'
import type { TableColumn, TableRow } from './table-types'
import { asText, formatCell } from './table-values'
import { decimalIn } from './usual-decimal'
import { PLAIN_NUMBER } from './value-sizes'

/** A database's own figures have points; what else it holds, somebody wrote. */
function findDecimal({ type, key, decimal }: TableColumn, rows: readonly TableRow[]) {
  if (type === 'text') return decimal
  const texts = rows.map((row) => row[key]).filter((value) => typeof value === 'string')
  return findColumnDecimals([texts.filter((text) => !PLAIN_NUMBER.test(text))], '.')[0]
}

function toCell(text: string, marks: string): string {
  const lines = escapeHtml(text).replace(/\r\n?|\n/g, `<br style="mso-data-placement:same-cell">`)
  return `<td${marks}>${lines}</td>`
}

/** More would take hundreds of megabytes. */
const MOST_CELLS = 1_000_000

export const fitsSheet = (columns: TableColumn[], rows: readonly TableRow[]) =>
  columns.length * rows.length <= MOST_CELLS

/** So that spreadsheets know the marks of cells. */
export const wrapSheet = (content: string) =>
  `<html xmlns:x="urn:schemas-microsoft-com:office:excel"><meta charset="utf-8">${content}</html>`

/**
 * The cells as spreadsheets take them from the clipboard rather than a text. Of a text, each reads the figures by its
 * own language: 1.234 is a thousand times as much in a German one, and =1+1 is calculated.
 */
export const toSheetCells = (...table: Parameters<typeof toSheetTable>) => wrapSheet(toSheetTable(...table))

/** For the clipboard, unless there are too many cells. */
export const toSheet = (columns: TableColumn[], rows: readonly TableRow[], hasHeader = true) =>
  fitsSheet(columns, rows) ? toSheetCells(columns, rows, hasHeader) : undefined

/** The same, to stand in a text. With a language, people read there what the page shows. */
export function toSheetTable(
  columns: TableColumn[],
  rows: readonly TableRow[],
  hasHeader: boolean,
  language?: string,
): string {
  const header = hasHeader ? [columns.map(({ label }) => toCell(label, AS_TEXT))] : []
  const decimals = columns.map((column) => findDecimal(column, rows))
  const markers = columns.map(({ key }, i) => {
    const values = rows.map((row) => row[key])
    return createCellMarker(values, decimals[i])
  })
  const usual = decimalIn(language)
  const lines = rows.map((row) =>
    columns.map((column, i) => {
      const value = row[column.key]
      if (value === null || value === undefined) return '<td></td>'
      const text = asText(value)
      const marks = markers[i]!(value, text)
      const shown = language && tellsFigure(marks) ? formatCell(value, column, language) : text
      const own = typeof value === 'string' ? decimals[i] : '.'
      return toCell(shown, keepDecimals(marks, shown, (shown === text ? own : usual) ?? '.'))
    }),
  )
  return `<table>${[...header, ...lines].map((cells) => `<tr>${cells.join('')}</tr>`).join('\n')}</table>`
}
