import { expect, it } from 'vitest'
import { drawTable } from './table-series'

const moments = [
  ['2026-12-31', 5, 6],
  ['2027-01-01', 7, 8],
]

it.each([
  ['rows', { source: [['day', 'sold', 'returned'], ...moments] }],
  ['rows without a header', { dimensions: ['day', { name: 'sold' }, 'returned'], source: moments }],
  ['records', { source: moments.map(([day, sold, returned]) => ({ day, sold, returned })) }],
])('draws each series of %s along the same time', (_, dataset) => {
  const data = (column: number) => moments.map((row) => [row[0], row[column]])
  const bySeries = (...series: object[]) => drawTable({ xAxis: { type: 'time' }, dataset, series }).series
  expect(bySeries({}, { name: 'Back' })).toEqual([
    { name: 'sold', data: data(1) },
    { name: 'Back', data: data(2) },
  ])
  expect(bySeries({ encode: { x: 'day', y: 'returned' } })).toEqual([{ name: 'returned', data: data(2) }])
})
