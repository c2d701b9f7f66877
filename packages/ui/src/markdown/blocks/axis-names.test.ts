import { expect, it } from 'vitest'
import { nameByPoints, orderNames } from './axis-names'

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

it.each([
  [
    ['Jan', 'Mar'],
    ['Jan', 'Feb', 'Mar'],
    ['Jan', 'Feb', 'Mar'],
  ],
  [['2026-W9', '2026-W11'], ['2026-W10'], ['2026-W9', '2026-W10', '2026-W11']],
  [['Rome', 'Paris'], ['Bonn'], ['Rome', 'Paris', 'Bonn']],
])('puts what %j lacks of %j in its place', (first, second, data) => {
  const series = [first, second].map((names) => ({ data: names.map((name) => [name, 5]) }))
  expect(orderNames({ xAxis: { type: 'category' }, series }).xAxis).toEqual({ type: 'category', data })
})
