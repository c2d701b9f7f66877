import { expect, it } from 'vitest'
import { parseTableSpec } from './table-spec'

it.each([
  ['two columns of the same name', { columns: ['year', 'sum', 'sum'], rows: [[2024, 1, 2]] }],
  ['a column without a name', { columns: ['year', {}, 'sum'], rows: [[2024, 1, 2]] }],
  ['no columns', { rows: [[2024, 1, 2]] }],
  ['a value that few rows have', [...Array.from({ length: 200 }, () => ({ a: 2024, b: 1 })), { c: 2 }]],
])('keeps each value in its column with %s', (_, spec) => {
  const { columns, rows } = parseTableSpec(JSON.stringify(spec))
  const shown = columns.map(({ key }) => (rows[0]![key] ?? rows.at(-1)![key]) as number)
  expect(shown).toEqual([2024, 1, 2])
})
