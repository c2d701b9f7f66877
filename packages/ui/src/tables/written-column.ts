import { withPlainSigns } from '@lumet/core/plain-signs'
import { readMoment, sizeOf } from './value-sizes'
import { createDayReader } from './written-days'
import { createLossReader, readFirstFigure, type DecimalSign } from './written-figures'

/** Beside plain numbers alone, 2B is no billions. */
const HOUSE = /^\d+B?$/

/** Units in which one column gives large and small figures. */
const POWERS: [unit: RegExp, size: number][] = [
  [/^\s(bytes|B)$/, 1],
  [/^\s?[kK]i?B$/, 1024],
  [/^\s?Mi?B$/, 1024 ** 2],
  [/^\s?Gi?B$/, 1024 ** 3],
  [/^\s?Ti?B$/, 1024 ** 4],
  [/^\s?([kK]|Tsd\.?|tys\.?|mil)(?![\p{L}\d-])/u, 1e3],
  [/^\s?(M|Mio\.?|mln)(?![\p{L}\d-])/u, 1e6],
  [/^(B|\s?(bn|Mrd\.?|mld))(?![\p{L}\d-])/u, 1e9],
]

const findPower = (rest: string) => POWERS.find(([unit]) => unit.test(rest))?.[1]

/** Of 1 h 20 min, 45s, 1,204.5 ms and -2 s. */
const DURATION = /^[+-]?(\d[\d.,]*\s?(d|h|min|m|s|ms|[uµμ]s)\s?)+$/
const SECONDS: Record<string, number> = {
  d: 86_400,
  h: 3600,
  min: 60,
  m: 60,
  s: 1,
  ms: 1e-3,
  us: 1e-6,
  µs: 1e-6,
  μs: 1e-6,
}

function readDuration(text: string, decimal: DecimalSign): number | undefined {
  if (!DURATION.test(text)) return undefined
  const parts = [...text.matchAll(/(\d[\d.,]*)\s?(\p{L}+)/gu)]
  const seconds = parts.reduce(
    (sum, [, count, unit]) => sum + (readFirstFigure(count!, decimal)?.size ?? 0) * SECONDS[unit!]!,
    0,
  )
  return text.startsWith('-') ? -seconds : seconds
}

/** Some versions and codes look like numbers, and 1.10 is no less than 1.9. One with a third part tells them apart. */
export const CODE = /^\d+\.\d+[.-]/

const WITH_E = /^(-?\d[.,]\d+|-?\d(?=e[+-]))e([+-]?\d+)$/i
const WITH_TEN = /^(?:(-?\d+(?:[.,]\d+)?)\s?[×·x*]\s?)?10\^([+-]?\d+)$/
const RAISED = /(?<=10)[⁺⁻]?[⁰¹²³⁴-⁹]+$/

/** Of 1.4e-12, 1.2e3 and 1.4 × 10⁻¹². */
function readPowerOfTen(text: string): number | undefined {
  const plain = withPlainSigns(text.replace(RAISED, (power) => `^${power.normalize('NFKC')}`))
  const [, factor = '1', power] = WITH_E.exec(plain) ?? WITH_TEN.exec(plain) ?? []
  return power ? Number(`${factor.replace(',', '.')}e${power}`) : undefined
}

/** Also of the first and last group of ages, such as <18 and >65. */
const APPROXIMATE = /^([~\u2248\u2264\u2265]|[<>]=?)\s?/

const SPAN = /^\d+\s?(days?|years?|d|h|min|m|s)$/
/** Beside 2-3 days and 4+ days, 1 day is a figure as they are. */
const GROUP_OF_SPANS = /^\d+\s?(\+|([-\u2013]|to)\s?\d+|or [a-z]+)\s?(days?|years?|d|h|min|m|s)$/

const CHINESE_DIGITS = '零一二三四五六七八九'

/** By its sound, 第一季度 would come last. */
const withPlainOrdinals = (text: string) =>
  text.replace(/(?<=第)[一二三四五六七八九十]{1,3}|[一二三四](?=季度)/g, (number) => {
    const digits = [...number].map((digit) => CHINESE_DIGITS.indexOf(digit))
    const ten = digits.indexOf(-1)
    return String(ten < 0 ? Number(digits.join('')) : (ten ? digits[0]! : 1) * 10 + (digits[ten + 1] ?? 0))
  })

const toPlainText = (text: string) => withPlainOrdinals(withPlainSigns(text))

export interface ReadValue {
  /** What it is ordered by, where that is no text. */
  size: number | undefined
  /** As databases would write it. */
  text: string
}

/**
 * Reads a column's texts for their order. How people write days and figures in their language shows only beside the
 * column's other values.
 */
export function createColumnReader(
  given: readonly string[],
  language: string,
  decimal: DecimalSign = '.',
): (text: string) => ReadValue {
  const plain = given.map(toPlainText)
  const readPlainDay = createDayReader(plain, language)
  const readDay = (text: string) => readPlainDay(toPlainText(text))
  const texts = plain.map(readPlainDay)
  const readLoss = createLossReader(texts)
  const hasGroups = texts.some((text) => GROUP_OF_SPANS.test(text))
  /** Beside 7a, 7h is a class of a school. */
  const hasHours =
    texts.some((text) => /\d\s?(h|min|[muµμ]?s)\b/.test(text)) &&
    !texts.some((text) => /^\d+\s?\p{L}/u.test(text) && !DURATION.test(text))
  /** Beside 7-Eleven, 3M is a name. */
  const isAmount = (text: string) => {
    const figure = readFirstFigure(text, decimal)
    return !figure || findPower(figure.rest) !== undefined || sizeOf(text, decimal) !== undefined
  }
  let areAmounts: boolean | undefined
  const readSize = (text: string) => {
    if (hasGroups && SPAN.test(text)) return readFirstFigure(text, decimal)?.size
    const size = sizeOf(text, decimal)
    if (size !== undefined || CODE.test(text)) return size
    const [day] = /^\d{4}-\d\d-\d\d/.exec(text) ?? []
    if (day) return readMoment(day)
    const power = readPowerOfTen(text)
    if (power !== undefined) return power
    const figure = readFirstFigure(text, decimal) ?? readFirstFigure(text, decimal === '.' ? ',' : '.')
    if (!figure) return undefined
    const unit = findPower(figure.rest)
    if (unit) areAmounts ??= texts.every(isAmount) && !texts.every((text) => HOUSE.test(text))
    return (
      (hasHours ? readDuration(text, decimal) : undefined) ?? figure.size * (unit && areAmounts ? unit : 1)
    )
  }
  return (given) => {
    const text = readDay(given)
    return { text, size: readSize(readLoss(text).replace(APPROXIMATE, '')) }
  }
}
