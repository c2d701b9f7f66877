/** The meter of a German house that shows 123,456 m³ would be read as one of 123456. */
const TWO_SENSES = /(?<![\d.,])[1-9]\d{0,2}[.,]\d{3}(?![\d.,])/

/** Whether a number, written as in English, is another one in languages with a decimal comma. */
export const hasTwoSenses = (number: string): boolean => TWO_SENSES.test(number)

export const sayNotation = (place: 'cells' | 'this chart'): string =>
  `[Numbers in ${place} are in English notation: 1.234 is a little over 1, and 1,234 over a thousand. Texts and comments are as typed]`
