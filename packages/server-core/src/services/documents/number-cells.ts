import { SSF, utils, type CellObject } from '@e965/xlsx'

const { format, is_date: isDate } = SSF as {
  format: (format: string, value: unknown, options: { date1904?: boolean }) => string
  is_date: (format: string) => boolean
}

/** Of 03/02/26, only its sheet's users can tell the month. */
const UNCLEAR_DATE = /^(?:mm?[/-]dd?|dd?[/-]mm?)(?:[/-]yy(?:yy)?)?( hh?:mm(:ss)?)?(?: AM\/PM)?$/i
/** The language of a look, a sign before one that stands for itself, and the look of texts. */
const NO_PART_OF_DATE = /\[\$-[^\]]*\]|\\|;@$/g

/** Chinese sheets write the day of the week so. */
const WEEKDAY = /^(\[[^\]]*\])*a{3,4}(;@)?$/i

/** The formatter takes the language of a look for a dollar sign, and a text after it for an error. */
const LANGUAGE = /\[\$-[^\]]*\]/g

/** As the sheet shows it. */
export function cellText(cell: CellObject): string {
  const look = String(cell.z ?? '')
  if (!/\[\$-|[^\0-\x7f]/.test(look)) return utils.format_cell(cell)
  // Programs write £ or zł as they are, for which the formatter would leave all out but the number.
  const plain = mapUnmarked(look.replace(LANGUAGE, ''), (part) => part.replace(/[^\0-\x7f]/g, '\\$&'))
  return utils.format_cell({ ...cell, z: plain || 'General', w: undefined })
}

/**
 * Chinese, Japanese and Korean programs have looks of their own for days and times, such as 2月3日, which a file names by
 * number only. With the first cell that has one, the reader gives no look, and for the Japanese 2月3日 a time's.
 */
function lookOf({ z = '', w = '', v }: CellObject): string {
  const isUnnamed = z === '' ? /^\d+([/:])\d+\1\d+$/.test(w) : String(z).startsWith('"上午/下午 "')
  if (!isUnnamed) return String(z)
  const days = Number(v)
  if (days < 1) return 'hh:mm:ss'
  return Number.isInteger(days) ? 'yyyy-mm-dd' : 'yyyy-mm-dd hh:mm:ss'
}

/** As the sheet shows a number, unless that hides a part of it: long ids become 2.02401E+11, and red alone may say minus. */
export function numberText(cell: CellObject, date1904?: boolean): string {
  const shown = cellText(cell)
  const look = lookOf(cell).replace(WEEKDAY, 'dddd')
  if (isDate(look) && isOutside(Number(cell.v))) return outsideText(look, Number(cell.v), date1904)
  const [date, time, seconds] = UNCLEAR_DATE.exec(look.replace(NO_PART_OF_DATE, '')) ?? []
  if (date) {
    const clock = time ? ` hh:mm${seconds ?? ''}` : ''
    return format(`yyyy-mm-dd${clock}`, cell.v, { date1904 })
  }
  if (shown === '') return shown
  if (isDate(look)) return dateText(look, cell, date1904) ?? shown
  // One that is quoted only stands there: 12 is shown as 12%, not as 1200%.
  const mayBeShare = unmarkedParts(look).some((part) => part.includes('%'))
  // The formatter can't read some looks, and of those with conditions only one part holds.
  const hasConditions = /\[[<>=]/.test(look)
  const isShare = mayBeShare && (shown.includes('%') || !hasConditions)
  // With a unit of its own, such as the K of 1K, the whole figure stands for itself. CHF is none.
  const hasUnit = /\d\s*(?![A-Z]{3}\b)\p{L}/u.test(shown)
  const unit = hasUnit || hasConditions ? 1 : shownUnit(look)
  const value = roundAsSheets((Number(cell.v) * (isShare ? 100 : 1)) / unit)
  if (readNumber(shown) === value) return shown
  return writeInFull(shown, value) ?? (isShare || shown.includes('%') ? `${value}%` : String(value))
}

/**
 * The look #,##0, shows 1,235 of 1234567, and what stands above such a figure tells that it is in thousands. In tens of
 * thousands, Chinese sheets show 123.5 of it by 0\.0, whose point is only written.
 */
function shownUnit(look: string): number {
  const [, commas = ''] = /[0#?](,+)(?![0#?,])/.exec(unmarkedParts(look).join(' ')) ?? []
  const [, zeros = ''] = /[0#](?:\\\.|"\.")(0+),/.exec(look) ?? []
  return 1000 ** commas.length * 10 ** zeros.length
}

/** With its currency or unit, if it is only rounded: of 1K, the K would no longer hold. */
function writeInFull(shown: string, value: number): string | undefined {
  const [, before = '', decimals = '', after = ''] =
    /^(\D*?)(?:\d[\d,]*)?(?:\.(\d*))?(\D*)$/.exec(shown) ?? []
  const rounded = readNumber(shown)
  const isRounded = rounded !== 0 && Math.abs(rounded - value) < 0.501 * 10 ** -decimals.length
  return before + after && isRounded ? `${before}${Math.abs(value)}${after}` : undefined
}

/** The formatter shows nothing of these. */
const isOutside = (days: number) => days < 0 || days >= 2_958_466

/** Time sheets hold hours that are missing, and lists days before the sheet's first one. */
function outsideText(look: string, days: number, date1904?: boolean): string {
  if (Math.abs(days) > 600_000) return String(days)
  const isTime = !unmarkedParts(look).some((part) => /[yd]/i.test(part))
  if (isTime) return `-${dateText(look, { t: 'n', v: -days }, date1904) ?? -days}`
  const start = date1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30)
  const date = new Date(start + Math.round(days * 86_400) * 1000).toISOString()
  return date.slice(0, Number.isInteger(days) ? 10 : 16).replace('T', ' ')
}

/** To the digits that a sheet keeps. */
const roundAsSheets = (value: number) => Number(value.toPrecision(15))

/** Whatever stands around it or between its digits; parentheses say minus, too. */
function readNumber(shown: string): number {
  const size = Number(shown.replace(/[^\d.]/g, ''))
  return /^\D*[-(]/.test(shown) ? -size : size
}

/** What is quoted, escaped or in brackets, signs that only give their width or fill the cell, and Chinese halves of days. */
const MARKED = /("[^"]*"|[\\_*].|\[[^\]]*\]|上午\/下午)/
const mapUnmarked = (look: string, change: (part: string) => string) =>
  look
    .split(MARKED)
    .map((part, i) => (i % 2 ? part : change(part)))
    .join('')
const unmarkedParts = (look: string) => look.split(MARKED).filter((_, i) => i % 2 === 0)
/** A dot, but for that of split seconds, the T before a time, and all letters that aren't Latin. */
const PLAIN_SIGNS = /\.(?!0)|T|[^\0-\x7f]/g

/** Only spreadsheets mark what stands for itself in a date: other programs write `dd.mm.yyyy` and `yyyy年m月`. */
function dateText(look: string, { v: value }: CellObject, date1904?: boolean): string | undefined {
  const marked = mapUnmarked(look, (part) => part.replace(PLAIN_SIGNS, '\\$&'))
  try {
    return format(marked, value, { date1904 })
  } catch {
    return undefined
  }
}
