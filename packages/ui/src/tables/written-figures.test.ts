/*
 * Pins down which decimal sign is found for one list of texts and for several columns side by
 * side, with undefined where they leave it open.
 */
import { expect, it } from 'vitest'
import { findColumnDecimals, findDecimalSign } from './written-figures'

// A single digit after a comma is no group of thousands, so 7,5 settles 1.234 as well, even in an
// English page.
it.each([
  [['1.234', '7,5'], 'en', ','],
  [['1,234', '7.5'], 'de', '.'],
  [['1,234', '7.5', '7,5'], 'de', undefined],
  [['1.234', '987'], 'de', ','],
  [['1.234', '987'], 'en', undefined],
  [['1.234 €', 'n/a'], 'en', ','],
  [['2,74,209'], 'de', '.'],
  [['31.12.2025', '1.10.2', '10.0.0.1'], 'de', undefined],
])('finds how %j write decimals in a page in "%s"', (texts, language, sign) => {
  expect(findDecimalSign(texts, language)).toBe(sign)
})

it.each([
  [['203.104.123.220', '1,234'], 'en', [undefined, undefined]],
  [['1,2', '1,234', '$1,234.50'], 'en', [undefined, '.', '.']],
  [['1,2', '1,234', '987'], 'en', [',', undefined, ',']],
  [['1.5', '1.234', '7,5 %'], 'de', [undefined, ',', ',']],
  [['12.5%', '1.234', '1.234,50 €'], 'de', [undefined, ',', ',']],
  [['12.5%', '1.234', '1.234,50 €'], 'en', [undefined, undefined, ',']],
])(
  'lets no address or list beside them change the figures of %j in a page in "%s"',
  (row, language, signs) => {
    // Each text becomes a column of its own with one value, so the expected signs stand in the
    // order of the texts.
    const columns = row.map((text) => [text])
    expect(findColumnDecimals(columns, language)).toEqual(signs)
  },
)
