import { escapeHtml } from '@lumet/core/escape-html'
import { withPlainSigns } from '@lumet/core/plain-signs'
import type { TableColumn, TableRow } from './table-types'
import { asText, formatCell } from './table-values'
import { DECIMAL_COMMA, readMoment, sizeOf } from './value-sizes'

/** Of longer numbers, spreadsheets make zeros of the last digits. Nothing is calculated with these, nor with 007 or 01.2024. */
const NAME_OF_DIGITS = /^-?(0\d+|\d{16,})(\.\d+)?$/
const DAY = /^\d{4}-\d\d-\d\d$/
const TIME = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d(\.\d+)?)?$/
const DAYS_BEFORE_1970 = 25_569
/** Before it, spreadsheets count by the older calendar: 0001-01-01 would be the third of January. */
const FIRST_DAY = '1582-10-15'

/** As both families of spreadsheets write them themselves: "sdnum" the one, "mso" and "x:" the other. */
const AS_TEXT = ` sdnum="1033;0;@" style='mso-number-format:"\\@"'`
const asNumber = (size: number) => ` sdval="${size}" sdnum="1033;" x:num="${size}"`
const asMoment = (text: string, format: string) =>
  ` sdval="${readMoment(text)! / 86_400 + DAYS_BEFORE_1970}" sdnum="1033;1033;${format}"`

/**
 * A spreadsheet of another language takes 12.345% for a thousand times as much, or for a text. With one decimal, some show
 * no share.
 */
function asShare(text: string): string {
  const share = Number(`${text.replace(/[,%]/g, '')}e-2`)
  const decimals = /\.(\d+)/.exec(text)?.[1]?.length ?? 0
  const format = decimals ? `0.${'0'.repeat(Math.max(2, decimals))}%` : '0%'
  const style = `mso-number-format:"${format.replace('.', '\\.')}"`
  return ` sdval="${share}" sdnum="1033;1033;${format}" x:num="${share}" style='${style}'`
}

/** Without its milliseconds in view, the last second of a day is rounded to the next day. Finer ones round it, too. */
function asTime(text: string): string {
  const [whole, part] = text.split('.')
  const format = 'YYYY-MM-DD HH:MM:SS'
  return part ? asMoment(`${whole}.${part.slice(0, 3)}`, `${format}.000`) : asMoment(text, format)
}

function howToRead(value: unknown, text: string): string {
  const size = sizeOf(value)
  if (size === undefined || !Number.isFinite(size) || NAME_OF_DIGITS.test(text)) return AS_TEXT
  if ((DAY.test(text) || TIME.test(text)) && text < FIRST_DAY) return AS_TEXT
  if (DAY.test(text)) return asMoment(text, 'YYYY-MM-DD')
  if (TIME.test(text)) return asTime(text)
  if (/^-?[\d.,]+%$/.test(text)) return asShare(text)
  // Spans and amounts are told by their signs.
  return typeof value !== 'string' || /^-?[\d.,]+$/.test(text) ? asNumber(size) : ''
}

type HowToRead = (value: unknown, text: string) => string

/** What is shown may stand in place of a figure that its marks tell. */
function cell(value: unknown, read: HowToRead, shown?: string): string {
  if (value === null || value === undefined) return '<td></td>'
  const text = asText(value)
  const marks = read(value, text)
  const written = (marks.includes('sdval') ? shown : undefined) ?? text
  const lines = escapeHtml(written).replace(/\r\n?|\n/g, `<br style="mso-data-placement:same-cell">`)
  return `<td${marks}>${lines}</td>`
}

const toTable = (lines: string[][]) =>
  `<table>${lines.map((cells) => `<tr>${cells.join('')}</tr>`).join('\n')}</table>`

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
export const toSheetCells = (columns: TableColumn[], rows: readonly TableRow[], hasHeader: boolean) =>
  wrapSheet(toSheetTable(columns, rows, hasHeader))

/** The same, to stand in a text: with a language, people read there what the page shows. */
export function toSheetTable(
  columns: TableColumn[],
  rows: readonly TableRow[],
  hasHeader: boolean,
  language?: string,
): string {
  const header = hasHeader ? [columns.map(({ label }) => cell(label, howToRead))] : []
  const lines = rows.map((row) =>
    columns.map((column) => {
      const value = row[column.key]
      return cell(value, howToRead, language && formatCell(value, column, language))
    }),
  )
  return toTable([...header, ...lines])
}

/** Figures that only one way of writing allows; 1.234 may also be a thousand times as much. */
const DECIMAL_POINT = /^-?\d+(,\d{3})*\.(\d{1,2}|\d{4,})%?$|^-?\d{1,3}((,\d{3})+\.\d+|(,\d{3}){2,})$/

/** Whole numbers, and what spreadsheets would make a day, a power or a sum of: 10-12, 1E5, +4930123456, =1+1. */
const SAME_IN_ALL = /^-?\d+%?$|^\d+[-/e]\d+$|^\+\d|^=/i

/** Of changes such as +5.2% and −3.1%. A longer number after a plus is one to call. */
const toPlain = (text: string) => withPlainSigns(text).replace(/^\+(?=\p{Sc}?\d{1,6}(?!\d)[^-]*$)/u, '')

/**
 * Of cells that somebody wrote in a language of their own. Unless they show that it has decimal points, only those are
 * marked that mean the same in all.
 */
export function readWrittenCells(lines: unknown[][]): HowToRead {
  const texts = lines.flat().map((value) => toPlain(asText(value)))
  const has = (pattern: RegExp) => texts.some((text) => pattern.test(text))
  const hasPoints = has(DECIMAL_POINT) && !has(DECIMAL_COMMA)
  return (_, text) => {
    const plain = toPlain(text)
    return hasPoints || SAME_IN_ALL.test(plain) ? howToRead(plain, plain) : ''
  }
}

export function toSheetText(columns: TableColumn[], rows: readonly TableRow[]): string {
  const lines = rows.map((row) => columns.map(({ key }) => row[key]))
  const read = readWrittenCells(lines)
  return wrapSheet(toTable(lines.map((line) => line.map((value) => cell(value, read)))))
}
