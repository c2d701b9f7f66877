import { read, utils, type CellObject, type WorkSheet } from '@e965/xlsx'
import { toMarkdownTable } from './markdown-table'
import { numberText } from './number-cells'

/** A workbook stores a text once, however many cells show it. */
const MAX_TEXT_LENGTH = 64 * 1024 * 1024

/** A table for each sheet that holds anything. */
export function workbookToMarkdown(bytes: Buffer): string {
  const book = read(bytes, { dense: true, cellFormula: false, cellHTML: false, cellNF: true })
  const { SheetNames: names, Sheets: sheets } = book
  const date1904 = book.Workbook?.WBProps?.date1904
  let length = 0
  const toText = (cell: CellObject): string => {
    const text = cell.t === 'n' ? numberText(cell, date1904) : utils.format_cell(cell)
    length += text.length
    if (length > MAX_TEXT_LENGTH) throw new Error('The document is too large')
    return text
  }
  return names
    .map((name) => ({ name, table: toMarkdownTable(textsOf(sheets[name], toText)) }))
    .filter(({ table }) => table !== '')
    .map(({ name, table }) => `## ${name}\n\n${table}`)
    .join('\n\n')
}

/** Goes by the cells that are there: a sheet's stated range may reach to its very last row and column. */
function textsOf(sheet: WorkSheet | undefined, toText: (cell: CellObject) => string): string[][] {
  const rows = (sheet?.['!data'] ?? []) as (CellObject | undefined)[][]
  return rows.flatMap((cells) => (cells ? [Array.from(cells, (cell) => (cell ? toText(cell) : ''))] : []))
}
