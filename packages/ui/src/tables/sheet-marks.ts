import { escapeHtml } from '@lumet/core/escape-html'
import { withPlainSigns } from '@lumet/core/plain-signs'
import { readMoment, sizeOf } from './value-sizes'
import {
  createLossReader,
  CURRENCY_SIGN,
  MULTIPLE_SIGN,
  readWrittenFigure,
  type DecimalSign,
} from './written-figures'

// What tells spreadsheets how to read a cell. By its text alone, each would go by its own language.

/**
 * Of longer numbers, spreadsheets make zeros of the last digits. Nothing is calculated with these, nor with 007, 01.2024
 * or +4915112345.
 */
const NAME_OF_DIGITS = /^-?(0\d+|\d{16,})(\.\d+)?$|^\+(\d{7,}|(\d ?){10,})$/
/** Only beside smaller figures is 601 234 567 no number to call. */
const TO_CALL = /^\+?\d+( \d+){2,}$/
const isSmall = (text: string) => /^[-+]?\d/.test(text) && text.replace(/\D/g, '').length < 9
const CLOCK = /^-?\d+:\d\d:\d\d$/
const DAY = /^\d{4}-\d\d-\d\d$/
const TIME = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d(\.\d+)?)?$/
const DAYS_BEFORE_1970 = 25_569
/** Before it, spreadsheets count by the older calendar: 0001-01-01 would be the third of January. */
const FIRST_DAY = '1582-10-15'

/** As both families of spreadsheets write them themselves: "sdnum" the one, "mso" and "x:" the other. */
export const AS_TEXT = ` sdnum="1033;0;@" style='mso-number-format:"\\@"'`
const asNumber = (size: number) => ` sdval="${size}" sdnum="1033;" x:num="${size}"`
const asMoment = (text: string, format: string) =>
  ` sdval="${readMoment(text)! / 86_400 + DAYS_BEFORE_1970}" sdnum="1033;1033;${format}"`

/**
 * The one family of spreadsheets takes any format. The other passes on only the number of one, under which a sheet may have
 * another of its own: `known` is one that each sheet has. Before it stands a language, 0 for the user's: with an English one,
 * 7.250 € would be 7,250 to a German.
 */
const asFormatted = (size: number, format: string, known: string) =>
  ` sdval="${size}" sdnum="1033;${escapeHtml(known)}" x:num="${size}"` +
  ` style='mso-number-format:"${escapeHtml(format.replaceAll('"', '\\0022').replace(/[^\p{L}\d\\%]/gu, '\\$&'))}"'`

/**
 * A spreadsheet of another language takes 12.345% for a thousand times as much, or for a text, and some take every share
 * and amount for a text. With one decimal, some show no share.
 */
function asWritten(text: string, size: number, decimal: DecimalSign): string {
  const [, before = '', digits = '', after = ''] =
    /^([^\d+-]*)[+-]?(\d.*\d|\d)(\D*)$/.exec(withPlainSigns(text).replace(/^[+-]/, '')) ?? []
  const decimals = digits.split(decimal)[1]?.length ?? 0
  const zeros = decimals ? `.${'0'.repeat(Math.max(2, decimals))}` : ''
  if (after.trim() === '%') {
    const format = `0${zeros}%`
    return asFormatted(Number(`${size}e-2`), format, decimals > 2 ? '' : `1033;${format}`)
  }
  if (!CURRENCY_SIGN.test(before + after)) {
    // 1.10 may be a version.
    return /[.,]\d0$/.test(digits) ? asFormatted(size, '0.00', '0;0.00') : asNumber(size)
  }
  const quote = (sign: string) => sign && `"${sign}"`
  const format = `#,##0${zeros}`
  const dollars = '1033;[$$-409]#,##0.00;[RED]-[$$-409]#,##0.00'
  const known = before === '$' ? dollars : decimals > 2 ? '' : `0;${format}`
  // Its size counts the 万 of ¥9,800万 already.
  return asFormatted(size, quote(before) + format + quote(after.replace(MULTIPLE_SIGN, '')), known)
}

/** Without its milliseconds in view, the last second of a day is rounded to the next day. Finer ones round it, too. */
function asTime(text: string): string {
  const [whole, part] = text.split('.')
  const format = 'YYYY-MM-DD HH:MM:SS'
  return part ? asMoment(`${whole}.${part.slice(0, 3)}`, `${format}.000`) : asMoment(text, format)
}

/** Days as people write them. As texts, they would be ordered by their first figure, and found in no month. */
const WRITTEN_DAYS = [
  // With points between them, the day comes first in any language. In English, one family knows no such look.
  {
    pattern: /^(?<day>\d\d?)\.(?<month>\d\d?)\.(?<year>(?:19|20)\d\d)$/,
    format: 'dd.mm.yyyy',
    known: '1031;TT.MM.JJJJ',
  },
  {
    pattern:
      /^(?<day>\d\d?)\.(?<month>\d\d?)\.(?<year>(?:19|20)\d\d),? (?<hour>\d\d?):(?<minute>\d\d)(?::(?<second>\d\d))?$/,
    format: 'dd.mm.yyyy hh:mm:ss',
    known: '1031;TT.MM.JJJJ HH:MM:SS',
  },
  {
    pattern: /^(?<year>(?:19|20)\d\d)年(?<month>\d\d?)月(?<day>\d\d?)日$/,
    format: 'yyyy"年"m"月"d"日"',
    known: '2052;YYYY"年"M"月"D"日"',
  },
]

function asWrittenDay(text: string): string | undefined {
  for (const { pattern, format, known } of WRITTEN_DAYS) {
    const { groups } = pattern.exec(text) ?? {}
    if (!groups) continue
    const { year, day, hour = 0, minute = 0, second = 0 } = groups
    const month = Number(groups.month) - 1
    const time = Date.UTC(Number(year), month, ...[day, hour, minute, second].map(Number))
    // Of the 31st of a shorter month, it makes a day of the next.
    const isDay = new Date(time).getUTCMonth() === month
    return isDay ? asFormatted(time / 86_400_000 + DAYS_BEFORE_1970, format, known) : undefined
  }
  return undefined
}

/** Gives the attributes of a cell. */
type MarkCell = (value: unknown, text: string) => string

/** For the cells of a column, whose texts stay texts where it is not clear how they write decimals. */
export function createCellMarker(values: unknown[], decimal: DecimalSign | undefined): MarkCell {
  const texts = values.filter((value) => typeof value === 'string').map(withPlainSigns)
  const readLoss = createLossReader(texts)
  // Beside the account 0100, 1000 is another one: as a number, no search for either would find both.
  const areCodes = texts.some((text) => /^0\d+$/.test(text))
  const areToCall = !texts.some(isSmall)
  const amounts = texts.filter((text) => readWrittenFigure(readLoss(text), decimal) !== undefined)
  // Without their signs, nobody could tell which amounts are which.
  const hasCurrencies = new Set(amounts.flatMap((text) => CURRENCY_SIGN.exec(text)?.[0] ?? [])).size > 1
  return (value, written) => {
    const [given, shown] = [
      typeof value === 'string' ? withPlainSigns(value) : value,
      withPlainSigns(written),
    ]
    const day = typeof given === 'string' ? asWrittenDay(given) : undefined
    if (day) return day
    if (typeof given === 'string' && (!decimal || (areCodes && /^\d+$/.test(given)))) return AS_TEXT
    const [read, text] = typeof given === 'string' ? [readLoss(given), readLoss(shown)] : [given, shown]
    const size = sizeOf(read, decimal)
    if (size === undefined || !Number.isFinite(size) || NAME_OF_DIGITS.test(text)) return AS_TEXT
    if (areToCall && TO_CALL.test(text)) return AS_TEXT
    if ((DAY.test(text) || TIME.test(text)) && text < FIRST_DAY) return AS_TEXT
    if (DAY.test(text)) return asMoment(text, 'YYYY-MM-DD')
    if (TIME.test(text)) return asTime(text)
    if (CLOCK.test(text)) return ` sdval="${size / 86_400}" sdnum="1033;1033;[HH]:MM:SS"`
    if (typeof read !== 'string') return asNumber(size)
    const isFigure = decimal && readWrittenFigure(text, decimal) !== undefined
    return isFigure && !(hasCurrencies && CURRENCY_SIGN.test(text)) ? asWritten(text, size, decimal) : AS_TEXT
  }
}

/**
 * In which hardly any sheet has formats of its own that would come in the place of ours: English as in Belize, French as in
 * Monaco.
 */
const RARE_LANGUAGES: Record<DecimalSign, number> = { '.': 10249, ',': 6156 }
/** Without the format, a spreadsheet writes all digits, and its columns have room for so many. */
const MOST_DIGITS = 10

function findFormat(shown: string, decimal: DecimalSign): string {
  const hasRoom = shown.replace(/\D/g, '').length <= MOST_DIGITS
  if (/\de[+-]?\d+$/i.test(shown) || (!hasRoom && /^-?0[.,]00/.test(shown))) return '0;0.00E+00'
  const decimals = /^\d*/.exec(shown.split(decimal)[1] ?? '')![0].length
  const share = shown.endsWith('%') ? '%' : ''
  if (!share && (decimals <= 2 || !hasRoom)) return ''
  return `${RARE_LANGUAGES[decimal]};0${decimals ? decimal + '0'.repeat(decimals) : ''}${share}`
}

/**
 * Has word processors write a figure as it is shown: without a format, they round it to two decimals, and a p-value of
 * 0.004 would be 0.
 */
export const keepDecimals = (marks: string, shown: string, decimal: DecimalSign) =>
  marks.replace(' sdnum="1033;"', () => ` sdnum="1033;${findFormat(shown, decimal)}"`)

/** Whether a spreadsheet reads a figure there, whatever the text in the cell is. */
export const tellsFigure = (html: string) => html.includes(' sdval=')
