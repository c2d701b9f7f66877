/*
 * Checks that figures are read by what their own column shows, by the rest of the table and by
 * what is usual, and that a column which stays unclear gives undefined.
 */
import { expect, it } from 'vitest'
import { findColumnDecimals } from './column-decimals'
import type { DecimalSign } from './written-figures'

it.each<[string[], DecimalSign | undefined, unknown[]]>([
  [['1.234', '7,5 %'], '.', [',', ',']],
  [['1,234', '$7.50'], ',', ['.', '.']],
  [['1.234', '987'], ',', [',', '.']],
  [['1,234', '987'], '.', ['.', '.']],
  [['1.234', '1,234.50'], '.', [undefined, '.']],
  [['1.234', '7,5'], '.', [undefined, undefined]],
  [['1,234', '203.104.123.220'], '.', ['.', undefined]],
  [['1.234', '12.2025', '1.234,50 €', '12.5%'], ',', [undefined, undefined, ',', '.']],
  [['1,234', "5'678"], '.', [undefined, '.']],
  [['1.234', '0.10', '7,5'], undefined, [undefined, undefined, undefined]],
  [['1.234', '0.10'], undefined, [undefined, '.']],
])('finds how %j write decimals where "%s" is usual', (row, usual, decimals) => {
  // Each text becomes a column of its own, so one can settle another: "7,5 %" makes a thousand of
  // 1.234 although points are usual.
  const columns = row.map((text) => [text])
  expect(findColumnDecimals(columns, usual)).toEqual(decimals)
})

// Here the texts share one column, where 1.10.2 fits neither sign and leaves all of it undecided.
it.each([
  [['1.234', '2.5'], '.'],
  [['1,234', '2,5'], undefined],
  [['1.10', '1.10.2'], undefined],
])('takes the column of %j for what all of it can be', (texts, decimal) => {
  expect(findColumnDecimals([texts], '.')).toEqual([decimal])
})
