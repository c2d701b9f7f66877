import { read, SSF, utils, type CellObject, type WorkSheet } from '@e965/xlsx'
import { toMarkdownTable } from './markdown-table'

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

const { format, is_date: isDate } = SSF as {
  format: (format: string, value: unknown, options: { date1904?: boolean }) => string
  is_date: (format: string) => boolean
}

/** Spreadsheets show these as their user's system writes dates. */
const SYSTEM_DATE = /^m\/d\/yy( h:mm)?$/

/** As the sheet shows a number, unless that hides a part of it: long ids become 2.02401E+11, and red alone may say minus. */
function numberText(cell: CellObject, date1904?: boolean): string {
  const shown = utils.format_cell(cell)
  const look = String(cell.z ?? '')
  const [date, time] = SYSTEM_DATE.exec(look) ?? []
  if (date) return format(time ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd', cell.v, { date1904 })
  if (shown === '') return shown
  if (isDate(look)) return dateText(look, cell, date1904) ?? shown
  const isPercent = shown.includes('%')
  const value = roundAsSheets(Number(cell.v) * (isPercent ? 100 : 1))
  const size = Number(shown.replace(/[^\d.]/g, ''))
  const isNegative = /^\D*[-(]/.test(shown)
  return value === (isNegative ? -size : size) ? shown : `${value}${isPercent ? '%' : ''}`
}

/** What stands for itself in a date, but only spreadsheets mark so: other programs write `dd.mm.yyyy` and `yyyy年m月`. */
const BARE_SIGNS = /"[^"]*"|\\.|\[[^\]]*\]|\.(?!0)|[^\0-\x7f]/g

function dateText(look: string, { v: value }: CellObject, date1904?: boolean): string | undefined {
  const marked = look.replace(BARE_SIGNS, (sign) => (sign.length === 1 ? `\\${sign}` : sign))
  try {
    return format(marked, value, { date1904 })
  } catch {
    return undefined
  }
}

/** To the digits that a sheet keeps. */
const roundAsSheets = (value: number) => Number(value.toPrecision(15))
