import { expect, it } from 'vitest'
import { findColumnDecimals } from './column-decimals'

it.each([
  [['1.234', '7,5 %'], 'en', [',', ',']],
  [['1,234', '$7.50'], 'de', ['.', '.']],
  [['1.234', '987'], 'de', [',', '.']],
  [['1,234', '987'], 'en', ['.', '.']],
  [['1.234', '1,234.50'], 'en', [undefined, '.']],
  [['1.234', '7,5'], 'en', [undefined, undefined]],
  [['1,234', '203.104.123.220'], 'en', ['.', undefined]],
  [['1.234', '12.2025', '1.234,50 €', '12.5%'], 'de', [undefined, undefined, ',', '.']],
  [['1,234', "5'678"], 'en', [undefined, '.']],
  [['1.234', '0.10', '7,5'], 'de-CH', [undefined, undefined, undefined]],
  [['1.234', '0.10'], 'de-CH', [undefined, '.']],
])('finds how %j write decimals in a page in "%s"', (row, language, decimals) => {
  const columns = row.map((text) => [text])
  expect(findColumnDecimals(columns, language)).toEqual(decimals)
})

it.each([
  [['1.234', '2.5'], '.'],
  [['1,234', '2,5'], undefined],
  [['1.10', '1.10.2'], undefined],
])('takes the column of %j for what all of it can be', (texts, decimal) => {
  expect(findColumnDecimals([texts], 'en')).toEqual([decimal])
})
