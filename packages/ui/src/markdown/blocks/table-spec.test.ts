/*
 * Runs specs as JSON text through parseTableSpec and checks the columns that come out: their keys,
 * types and decimal signs.
 */
import { expect, it } from 'vitest'
import { parseTableSpec } from './table-spec'

it.each([
  ['two columns of the same name', { columns: ['year', 'sum', 'sum'], rows: [[2024, 1, 2]] }],
  ['a column without a name', { columns: ['year', {}, 'sum'], rows: [[2024, 1, 2]] }],
  ['no columns', { rows: [[2024, 1, 2]] }],
  ['a value that few rows have', [...Array.from({ length: 200 }, () => ({ a: 2024, b: 1 })), { c: 2 }]],
])('keeps each value in its column with %s', (_, spec) => {
  const { columns, rows } = parseTableSpec(JSON.stringify(spec), '.')
  // In the last case c stands in the 201st row only, so what the first row lacks is read from the
  // last.
  const shown = columns.map(({ key }) => (rows[0]![key] ?? rows.at(-1)![key]) as number)
  expect(shown).toEqual([2024, 1, 2])
})

it('writes years as years, and numbers as numbers', () => {
  // 1999 looks like a year but 2100 does not, and one such value keeps the column a number.
  const columns = ['year', 'orders'].map((key) => ({ key, type: 'number' }))
  const rows = [
    { year: 2024, orders: 1999 },
    { year: '2025', orders: 2100 },
  ]
  expect(parseTableSpec(JSON.stringify({ columns, rows }), '.').columns.map(({ type }) => type)).toEqual([
    'value',
    'number',
  ])
})

it('reads whole numbers as those beside them are written', () => {
  // 1.234 alone could be read either way; 7,5 % beside it settles on the comma, while 1.5 is no
  // text and gets the usual sign.
  const rows = [['1.234', '7,5 %', 1.5]]
  const { columns } = parseTableSpec(JSON.stringify({ columns: ['sold', 'share', 'score'], rows }), '.')
  expect(columns.map(({ decimal }) => decimal)).toEqual([',', ',', '.'])
})
