import {
  read,
  utils,
  type CellObject,
  type ParsingOptions,
  type Range,
  type WorkBook,
  type WorkSheet,
} from '@e965/xlsx'
import { FROM_ABOVE } from '@lumet/core/merged-cells'
import { toMarkdownTable } from './markdown-table'
import { cellText, numberText } from './number-cells'
import { hasTwoSenses, sayNotation } from './number-notation'
import { readOldCellRuns } from './old-cell-runs'
import { hasOldZeroFormulas } from './old-zero-formulas'
import { findOldStruckCells } from './old-struck-cells'
import { STRUCK_CELL } from './struck-cells'
import { writeRun } from './write-run'

/** A workbook stores a text once, however many cells show it. */
const MAX_TEXT_LENGTH = 64 * 1024 * 1024

/** The ends of formulas without a value. Some programs put an x before all names. */
const UNCOUNTED = ['</f></c>', '</f><v></v>', '</f><v/>', '</f><v />'].flatMap((end) => [
  end,
  end.replace(/<\/?/g, '$&x:'),
])

const hasFlag = (bytes: Buffer, name: string) =>
  bytes.includes(` ${name}="1"`) || bytes.includes(` ${name}="true"`)

/** A table for each sheet that holds anything, and the texts that stand in boxes over its cells. */
export function workbookToMarkdown(bytes: Buffer, boxes = new Map<string, string[]>()): string {
  // Programs that can't calculate leave a formula's value out, or write 0 and ask for all once the file is opened.
  const wantsValues = hasFlag(bytes, 'fullCalcOnLoad')
  const cellFormula = wantsValues || UNCOUNTED.some((end) => bytes.includes(end))
  // Only with the looks of a sheet its hidden rows and columns are read, which takes longer.
  const isOld = !bytes.includes('xl/workbook')
  const cellStyles = isOld || hasFlag(bytes, 'hidden')
  const options = {
    dense: true,
    cellFormula: cellFormula || isOld,
    cellStyles,
    sheetStubs: cellFormula,
    cellHTML: false,
    cellNF: true,
  }
  const book = readBook(bytes, options)
  const { SheetNames: names, Sheets: sheets } = book
  for (const { sheet, row, column, text } of isOld ? readOldCellRuns(bytes) : []) {
    const cell = rowsOf(sheets[names[sheet]!])[row]?.[column]
    if (cell?.t === 's') Object.assign(cell, { v: text, w: text })
  }
  for (const { sheet, row, column } of isOld ? findOldStruckCells(bytes) : []) {
    const cell = rowsOf(sheets[names[sheet]!])[row]?.[column]
    if (cell) cell.z = `${STRUCK_CELL}${cell.z ?? 'General'}`
  }
  const date1904 = book.Workbook?.WBProps?.date1904
  const isCounted = (cell?: CellObject) => cell?.f !== undefined && cell.v !== ''
  // In old workbooks a missing value is an empty text, as a formula may well give it, but not each of them.
  const isNeverCounted =
    isOld && !names.some((name) => rowsOf(sheets[name]).some((row) => row?.some(isCounted)))
  const isZeroMissing = wantsValues || (isOld && hasOldZeroFormulas(bytes))
  let length = 0
  let mayBeOld = false
  let isUnclear = false
  // One formula may fill several cells, and only the first of them has it.
  const shared = new Map<string, string>()
  const toText = (cell: CellObject): string => {
    const formula = cell.f ?? shared.get(cell.F ?? '')
    if (cell.F && formula) shared.set(cell.F, formula)
    const isMissing = cell.t === 'z' || (isZeroMissing && cell.v === 0) || (isNeverCounted && cell.v === '')
    const written = cell.t === 'n' ? numberText(cell, date1904) : cellText(cell)
    if (cell.t === 'n' && hasTwoSenses(written)) isUnclear = true
    const isStruck = String(cell.z).startsWith(STRUCK_CELL) && !written.includes('~~')
    const shown = writeRun(written, { isRaised: false, isStruck })
    const remarks = cell.c?.map(({ t }) => ` [Comment: ${t}]`) ?? []
    const text = [formula && isMissing ? `=${formula}` : shown, ...remarks].join('')
    if (formula && wantsValues && !isMissing) mayBeOld = true
    length += text.length
    if (length > MAX_TEXT_LENGTH) throw new Error('The document is too large')
    return text
  }
  const tables = names.flatMap((name, i) => {
    const rows = textsOf(sheets[name], toText)
    const table = toMarkdownTable(namePlaces(rows))
    const title = `## ${name}${book.Workbook?.Sheets?.[i]?.Hidden ? ' (hidden sheet)' : ''}`
    const notes = (boxes.get(name) ?? []).map((text) => `[Text box] ${text}`)
    const parts = [...(table ? [...listHiddenColumns(sheets[name], rows), table] : []), ...notes]
    return parts.length > 0 ? [title, ...parts] : []
  })
  const note = '[The workbook wants its formulas to be counted anew: their values here may be old]'
  return [...(mayBeOld ? [note] : []), ...(isUnclear ? [sayNotation('cells')] : []), ...tables].join('\n\n')
}

/** Some formulas of old workbooks, as those that name cells by their heads, end the reader. */
function readBook(bytes: Buffer, options: ParsingOptions): WorkBook {
  try {
    return read(bytes, options)
  } catch (error) {
    if (!options.cellFormula) throw error
    return read(bytes, { ...options, cellFormula: false })
  }
}

const rowsOf = (sheet?: WorkSheet) => (sheet?.['!data'] ?? []) as ((CellObject | undefined)[] | undefined)[]

/** With nothing for rows that aren't there. */
type Rows = (string[] | undefined)[]

/** Goes by the cells that are there: a sheet's stated range may reach to its very last row and column. */
function textsOf(sheet: WorkSheet | undefined, toText: (cell: CellObject) => string): Rows {
  const rows = rowsOf(sheet).map((cells) => cells && Array.from(cells, (cell) => (cell ? toText(cell) : '')))
  fillMerged(rows, sheet?.['!merges'] ?? [])
  return rows.map((texts, i) =>
    sheet?.['!rows']?.[i]?.hidden && texts?.some(Boolean)
      ? [`[hidden row] ${texts[0]}`, ...texts.slice(1)]
      : texts,
  )
}

/** Formulas say B7 for a cell. Empty rows are left out, so that nobody could count up to there. */
function namePlaces(rows: Rows): string[][] {
  const filled = rows.flatMap((texts, i) => (texts?.some(Boolean) ? [{ texts, number: i + 1 }] : []))
  if (!filled.some(({ texts }) => texts.some((text) => /^=[^=\s]/.test(text))))
    return filled.map(({ texts }) => texts)
  const width = filled.reduce((most, { texts }) => Math.max(most, texts.findLastIndex(Boolean) + 1), 0)
  const letters = Array.from({ length: width }, (_, i) => utils.encode_col(i))
  return [['', ...letters], ...filled.map(({ texts, number }) => [String(number), ...texts])]
}

/** In rows that say something by themselves: a title may reach far down. */
function fillMerged(rows: Rows, merged: Range[]) {
  for (const { s: first, e: last } of merged) {
    if (!rows[first.r]?.[first.c]) continue
    for (let row = first.r + 1; row <= last.r && row < rows.length; row++) {
      const texts = rows[row]
      if (texts?.some(Boolean)) texts[first.c] ||= FROM_ABOVE
    }
  }
}

function listHiddenColumns(sheet: WorkSheet | undefined, rows: Rows): string[] {
  const width = rows.reduce((most, texts) => Math.max(most, texts?.length ?? 0), 0)
  const columns = (sheet?.['!cols'] ?? [])
    .slice(0, width)
    .flatMap((column, i) => (column?.hidden && rows.some((texts) => texts?.[i]) ? utils.encode_col(i) : []))
  return columns.length > 0 ? [`[Hidden columns: ${columns.join(', ')}]`] : []
}
