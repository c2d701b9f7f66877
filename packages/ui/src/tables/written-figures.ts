import { withPlainSigns } from '@lumet/core/plain-signs'

// Figures as people write them in their language, such as -$1,234.50, −1.234,50 €, CHF 1’234.50, +5.2 % or 1.2亿元.

/** The second is for thousands as in 15,74,209 in India. */
const WITH_POINT = String.raw`(?:[1-9]\d{0,2}(?:,\d{3})+|[1-9]\d?(?:,\d\d)+,\d{3}|[1-9]\d{0,2}(?:[\s']\d{3})+|\d+)(?:\.\d+)?`
const WITH_COMMA = String.raw`(?:[1-9]\d{0,2}(?:\.\d{3})+|[1-9]\d{0,2}(?:[\s']\d{3})+|\d+)(?:,\d+)?`

/** Others are words, too, such as ALL and TOP. */
const CODES = 'EUR|USD|GBP|CHF|JPY|CNY|RMB|INR|KRW|HKD|CAD|AUD|BRL|MXN|SEK|NOK|DKK|PLN|HUF|CZK'
const CURRENCY = String.raw`(?:[A-Z]{0,2}\p{Sc}|${CODES})`
export const CURRENCY_SIGN = new RegExp(CURRENCY, 'u')

const beginWith = (digits: string) =>
  new RegExp(
    String.raw`^(?<minus>-)?\+?(?:${CURRENCY}\s?)?(?<sign>-)?(?<digits>${digits})(?![.,']?\d)(?<rest>.*)$`,
    'su',
  )
const PATTERNS = { '.': beginWith(WITH_POINT), ',': beginWith(WITH_COMMA) }

/** What a figure ends with that is no unit of its own. */
const END = new RegExp(String.raw`^\s?(?<unit>万亿|[万萬亿億])?(?:[元円%]|\s?${CURRENCY})?$`, 'u')
const ZEROS: Record<string, number> = { 万: 4, 萬: 4, 亿: 8, 億: 8, 万亿: 12 }

export type DecimalSign = keyof typeof PATTERNS

/** Of a computer, such as 203.104.123.220, which looks like thousands with points. */
export const ADDRESS = /^[12]?\d?\d(\.(1\d\d|2[0-4]\d|25[0-5])){3}($|[:/])/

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
  return unit ? Number(`${figure.size}e${ZEROS[unit]}`) : figure.size
}

/** Amounts have no three decimals. */
const WHOLE_AMOUNT = new RegExp(String.raw`^[^.,]*\d\.\d{3}\s?${CURRENCY}$`, 'u')

/** Days and months without a year or a day, such as 24.12. and 12.2025. */
const PART_OF_DAY = /^\d\d?\.\d\d?\.$|^(0[1-9]|1[0-2])\.(19|20)\d\d$/

const hasPointsInThousands = (language: string) => new Intl.NumberFormat(language).format(12_345) === '12.345'

/**
 * How decimals are written in texts that stand together. 1.234 alone may be little more than one or a thousand times as
 * much: only texts that can be read in one way tell, and the language of people who wrote them all.
 */
export function findDecimalSign(texts: readonly string[], language?: string): DecimalSign | undefined {
  const signs = new Set<DecimalSign>()
  let hasPoints = false
  for (const text of texts) {
    if (!/[.,]/.test(text) || PART_OF_DAY.test(text)) continue
    const withPoint = readFirstFigure(text, '.') !== undefined && !WHOLE_AMOUNT.test(text)
    const withComma = readFirstFigure(text, ',') !== undefined
    if (withPoint !== withComma) signs.add(withPoint ? '.' : ',')
    hasPoints ||= withPoint && /^\D*\d+\.\d/.test(text)
  }
  if (signs.size > 0) return signs.size === 1 ? [...signs][0] : undefined
  return hasPoints && language && hasPointsInThousands(language) ? ',' : undefined
}

/** No version, time or list is written so. */
const CLEARLY_WITH_POINT = /\d,\d{3}[.,]\d|\d\.\d\d?\s?%/
const CLEARLY_WITH_COMMA = /\d\.\d{3},\d|\d,\d\d?\s?[%€]/

/**
 * The same for each column of a table. One of whole numbers doesn't show whether 1.234 is one; those beside it may. Points
 * beside decimal commas are those of versions and times.
 */
export function findColumnDecimals(columns: readonly string[][], language: string) {
  const signs = columns.map((texts) => findDecimalSign(texts))
  if (signs.includes(',')) {
    const hasCommas = new Intl.NumberFormat(language).format(1.5) === '1,5'
    const has = (pattern: RegExp) => columns.flat().some((text) => pattern.test(text))
    // Where people write 1,234 for thousands, 1,2 beside it may be a list.
    if (!hasCommas && has(CLEARLY_WITH_POINT) && !has(CLEARLY_WITH_COMMA)) {
      return signs.map((sign) => (sign === ',' ? undefined : '.'))
    }
    const isUnclear = (texts: readonly string[]) =>
      !hasCommas && (signs.includes('.') || texts.some((text) => /\d,\d/.test(text)))
    return signs.map((sign, i) => {
      if (sign === '.') return undefined
      return sign ?? (isUnclear(columns[i]!) ? undefined : ',')
    })
  }
  const ofTable = findDecimalSign(columns.flat(), language)
  return signs.map((sign) => sign ?? ofTable)
}
