import { withPlainSigns } from '@lumet/core/plain-signs'

// Figures as people write them in their language, such as -$1,234.50, −1.234,50 €, CHF 1’234.50, +5.2 % or 1.2亿元.

/** The second is for thousands as in 15,74,209 in India. */
const WITH_POINT = String.raw`(?:[1-9]\d{0,2}(?:,\d{3})+|[1-9]\d?(?:,\d\d)+,\d{3}|[1-9]\d{0,2}(?:[\s']\d{3})+|\d+)(?:\.\d+)?`
const WITH_COMMA = String.raw`(?:[1-9]\d{0,2}(?:\.\d{3})+|[1-9]\d{0,2}(?:[\s']\d{3})+|\d+)(?:,\d+)?`

/** Others are words, too, such as ALL and TOP. */
const CODES =
  'EUR|USD|GBP|CHF|S?Fr\\.|JPY|CNY|RMB|INR|KRW|HKD|CAD|AUD|BRL|MXN|SEK|NOK|DKK|PLN|HUF|CZK|ZAR|zł|Ft|Rs\\.?'
export const CURRENCY = String.raw`(?:[A-Z]{0,2}\p{Sc}|${CODES})`
export const CURRENCY_SIGN = new RegExp(CURRENCY, 'u')

const beginWith = (digits: string) =>
  new RegExp(
    String.raw`^(?<minus>-)?\+?(?:${CURRENCY}\s?)?(?<sign>-)?(?<digits>${digits})(?![.,']?\d|\s\d{3}\b)(?<rest>.*)$`,
    'su',
  )
const PATTERNS = { '.': beginWith(WITH_POINT), ',': beginWith(WITH_COMMA) }

/** Tells how many of them, as 万 in ¥9,800万. */
const MULTIPLE = '万亿|[百千]?[万萬亿億]|千'
export const MULTIPLE_SIGN = new RegExp(MULTIPLE, 'u')

/** What a figure ends with that is no unit of its own. Swiss write whole amounts as 120.- or 120.–. */
const END = new RegExp(
  String.raw`^(?:\.[-\u2013\u2014]{1,2})?\s?(?<unit>${MULTIPLE})?(?:[元円%]|\s?${CURRENCY})?$`,
  'u',
)
const ZEROS: Record<string, number> = { 百: 2, 千: 3, 万: 4, 萬: 4, 亿: 8, 億: 8 }

export type DecimalSign = keyof typeof PATTERNS

/** Of a computer, such as 203.104.123.220, which looks like thousands with points. */
const ADDRESS = /^[12]?\d?\d(\.(1\d\d|2[0-4]\d|25[0-5])){3}($|[:/])/

/** The figure that a text begins with, and what follows it. */
export function readFirstFigure(text: string, decimal: DecimalSign = '.') {
  if (ADDRESS.test(text)) return undefined
  const { minus, sign, digits, rest = '' } = PATTERNS[decimal].exec(withPlainSigns(text))?.groups ?? {}
  if (!digits) return undefined
  const others = decimal === '.' ? /[,\s']/g : /[.\s']/g
  const size = Number(digits.replace(others, '').replace(',', '.'))
  return { size: minus || sign ? -size : size, rest }
}

/** Nothing for a text that says more than a figure. */
export function readWrittenFigure(text: string, decimal?: DecimalSign): number | undefined {
  const figure = readFirstFigure(text, decimal)
  const end = figure && END.exec(figure.rest)
  if (!end) return undefined
  const { unit } = end.groups!
  const zeros = [...(unit ?? '')].reduce((sum, sign) => sum + ZEROS[sign]!, 0)
  return zeros ? Number(`${figure.size}e${zeros}`) : figure.size
}

/**
 * Of 1,234, spreadsheets of one language make a thousand times as much as those of another, and some take losses such as
 * (80.25) and 80.25- for texts.
 */
export const dependsOnLanguage = (text: string) =>
  /^[-+]?\D?[1-9]\d{0,2}[.,]\d{3}\s?\D?$/.test(text) || createLossReader([text])(text) !== text

const IN_BRACKETS = new RegExp(String.raw`^(${CURRENCY}\s?)?\((.*\d.*)\)(\s?%)?$`, 'u')

const MINUS_BEHIND = new RegExp(
  String.raw`^(${CURRENCY}\s?)?(\d|\d[\d.,\s'\u2019]*\d)\s?[-\u2212](\s?${CURRENCY})?$`,
  'u',
)

/** No number of a chapter or a thing, as in (1), and no mark, as in 2-. */
const AMOUNT = new RegExp(String.raw`\d[.,'\u2019]\d{2,3}(?!\d)|%|${CURRENCY}`, 'u')

/**
 * Losses may stand in brackets, or have their minus behind. Where only (1) and (2) do, they number things, and where only
 * 1- and 2- do, they are marks, though their average of 1.75 stands below.
 */
export function createLossReader(texts: readonly string[]): (text: string) => string {
  const hasAmounts = texts.some((text) => AMOUNT.test(text))
  const hasLosses = hasAmounts || texts.some((text) => /^[^(]*\d/.test(text))
  const hasMinusBehind = texts.some((text) => MINUS_BEHIND.test(text) && AMOUNT.test(text))
  return (text) => {
    const read = hasMinusBehind ? text.replace(MINUS_BEHIND, '-$1$2$3') : text
    return hasLosses ? read.replace(IN_BRACKETS, '-$1$2$3') : read
  }
}
