/*
 * Checks that null and '-' both count as gaps between points, and that a line with two
 * neighbouring values, here 1 and 2, keeps its hidden symbols.
 */
import { expect, test } from 'vitest'
import { showLonePoints } from './lone-points'

test('a line whose points all stand alone shows them, however its points are written', () => {
  const line = { type: 'line', showSymbol: false, symbol: 'none' }
  const shown = { showSymbol: true, symbol: 'emptyCircle' }
  for (const data of [[5], [['2026-01-01', '5']], [1, null, { value: 3 }, '-', 5]]) {
    expect(showLonePoints([{ ...line, data }])).toMatchObject([shown])
  }
  expect(showLonePoints({ ...line, data: [null, 1, 2] })).toMatchObject(line)
})
