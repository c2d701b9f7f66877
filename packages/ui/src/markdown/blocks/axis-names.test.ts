import { expect, it } from 'vitest'
import { nameByPoints } from './axis-names'

it('puts each named point above its own name, whatever the order of its series', () => {
  const [a, b, c] = ['A', 'B', 'C'].map((name, value) => ({ name, value }))
  const xAxis = { type: 'category' }
  expect(nameByPoints({ xAxis, series: [{ data: [a, b] }, { data: [c, a] }, { data: [5, 5] }] })).toEqual({
    xAxis: { type: 'category', data: ['A', 'B', 'C'] },
    series: [{ data: [a, b, null] }, { data: [a, null, c] }, { data: [5, 5] }],
  })
  const withPairs = { xAxis, series: [{ data: [] }, { data: [['A', 5]] }] }
  expect(nameByPoints(withPairs)).toBe(withPairs)
})
