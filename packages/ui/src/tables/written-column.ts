import { withPlainSigns } from '@lumet/core/plain-signs'
import { DECIMAL_COMMA, sizeOf } from './value-sizes'

/** With a decimal comma, such as -1.234,50 € and 12,5 %. */
const COMMA_FIGURE = /^-?(\p{Sc}\s?)?-?(\d{1,3}([.\s]\d{3})+|\d+)(,\d+)?(\s?[\p{Sc}%])?$/u

/** One shows it for the whole column: 1.234 alone may also be little more than one. */
const showsComma = (text: string) => DECIMAL_COMMA.test(text) || /\.\d{3}\s?\p{Sc}$/u.test(text)

const DAY = /^(\d\d?)([./])(\d\d?)\2(\d{4})(?![\d./])/

/** Of a change or a share, such as +5.2 % and −3.1 %. */
const toPlain = (text: string) =>
  withPlainSigns(text)
    .replace(/^\+(?=\p{Sc}?\d)/u, '')
    .replace(/\s%$/, '%')

const readCommaFigure = (text: string): number | undefined =>
  COMMA_FIGURE.test(text) ? Number(text.replace(/[^\d,-]/g, '').replace(',', '.')) : undefined

/**
 * What the values of a column are ordered by, where that is no text. How people write days and figures in their language
 * shows only beside the column's other values.
 */
export function createColumnReader(
  values: readonly unknown[],
  language: string,
): (value: unknown) => number | undefined {
  const texts = values.filter((value) => typeof value === 'string').map(toPlain)
  const hasCommas = texts.some((text) => showsComma(text) && COMMA_FIGURE.test(text))
  const hasOver12 = (place: number) => texts.some((text) => Number(DAY.exec(text)?.[place]) > 12)
  const isMonthFirst = hasOver12(3) || (language.startsWith('en') && !hasOver12(1))
  const withPlainDay = (text: string) =>
    text.replace(DAY, (_, first: string, sign: string, second: string, year: string) => {
      const parts = sign === '/' && isMonthFirst ? [first, second] : [second, first]
      return [year, ...parts.map((part) => part.padStart(2, '0'))].join('-')
    })
  return (value) => {
    if (typeof value !== 'string') return sizeOf(value)
    const text = toPlain(value)
    return (hasCommas ? readCommaFigure(text) : undefined) ?? sizeOf(withPlainDay(text))
  }
}
