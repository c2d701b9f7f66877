import type { DecimalSign } from './written-figures'

export const decimalIn = (language?: string) => new Intl.NumberFormat(language).format(1.5)[1] as DecimalSign

/**
 * How models write decimals to the reader of a page in this language. Nothing where the reader's languages differ in it:
 * models answer a Swiss as they do a German, and in a page in English somebody from Brazil in Portuguese.
 */
export function findUsualDecimal(language: string): DecimalSign | undefined {
  const languages = [language, language.split('-')[0]!, navigator.language]
  const [sign, ...others] = new Set(languages.map(decimalIn))
  return others.length === 0 ? sign : undefined
}
