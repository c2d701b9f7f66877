import { read, utils, type CellObject, type WorkSheet } from '@e965/xlsx'
import { toMarkdownTable } from './markdown-table'
import { numberText } from './number-cells'

/** A workbook stores a text once, however many cells show it. */
const MAX_TEXT_LENGTH = 64 * 1024 * 1024

/** A table for each sheet that holds anything. */
export function workbookToMarkdown(bytes: Buffer): string {
  // Programs that can't calculate leave a formula's value out, or write 0 and ask for all once the file is opened.
  const wantsValues = bytes.includes('fullCalcOnLoad="1"')
  const cellFormula = wantsValues || bytes.includes('</f></c>')
  const options = { dense: true, cellFormula, sheetStubs: cellFormula, cellHTML: false, cellNF: true }
  const book = read(bytes, options)
  const { SheetNames: names, Sheets: sheets } = book
  const date1904 = book.Workbook?.WBProps?.date1904
  let length = 0
  const toText = (cell: CellObject): string => {
    const isMissing = cell.t === 'z' || (wantsValues && cell.v === 0)
    const shown = cell.t === 'n' ? numberText(cell, date1904) : utils.format_cell(cell)
    const text = cell.f && isMissing ? `=${cell.f}` : shown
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
