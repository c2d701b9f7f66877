import { SSF, utils, type CellObject } from '@e965/xlsx'

const { format, is_date: isDate } = SSF as {
  format: (format: string, value: unknown, options: { date1904?: boolean }) => string
  is_date: (format: string) => boolean
}

/** Spreadsheets show these as their user's system writes dates. */
const SYSTEM_DATE = /^m\/d\/yy( h:mm)?$/

/** As the sheet shows a number, unless that hides a part of it: long ids become 2.02401E+11, and red alone may say minus. */
export function numberText(cell: CellObject, date1904?: boolean): string {
  const shown = utils.format_cell(cell)
  const look = String(cell.z ?? '')
  const [date, time] = SYSTEM_DATE.exec(look) ?? []
  if (date) return format(time ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd', cell.v, { date1904 })
  if (shown === '') return shown
  if (isDate(look)) return dateText(look, cell, date1904) ?? shown
  const isPercent = shown.includes('%')
  const value = roundAsSheets(Number(cell.v) * (isPercent ? 100 : 1))
  if (readNumber(shown) === value) return shown
  return isPercent ? `${value}%` : String(value)
}

/** To the digits that a sheet keeps. */
const roundAsSheets = (value: number) => Number(value.toPrecision(15))

/** Whatever stands around it or between its digits; parentheses say minus, too. */
function readNumber(shown: string): number {
  const size = Number(shown.replace(/[^\d.]/g, ''))
  return /^\D*[-(]/.test(shown) ? -size : size
}

/** What is quoted, escaped or in brackets. */
const MARKED = /("[^"]*"|\\.|\[[^\]]*\])/
/** A dot, but for that of split seconds, and all letters that aren't Latin. */
const PLAIN_SIGNS = /\.(?!0)|[^\0-\x7f]/g

/** Only spreadsheets mark what stands for itself in a date: other programs write `dd.mm.yyyy` and `yyyy年m月`. */
function dateText(look: string, { v: value }: CellObject, date1904?: boolean): string | undefined {
  const marked = look.split(MARKED).map((part, i) => (i % 2 ? part : part.replace(PLAIN_SIGNS, '\\$&')))
  try {
    return format(marked.join(''), value, { date1904 })
  } catch {
    return undefined
  }
}
