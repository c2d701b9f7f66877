/*
 * Checks how nameAxes fills a category axis with the names its points carry and rearranges the
 * points to match, and how countRows counts the names at the side. The inputs are small chart
 * options, and where nothing may be changed the result is compared with the input itself.
 */
import { expect, it } from 'vitest'
import { countRows, nameAxes } from './axis-names'

it('puts each named point beside its own name, whatever the order of its series', () => {
  const [a, b, c] = ['A', 'B', 'C'].map((name, value) => ({ name, value }))
  const series = [{ data: [a, b] }, { data: [c, a] }, { data: [5, 5] }]
  const named = { type: 'category', data: ['A', 'B', 'C'] }
  // Each series is laid out along A, B, C, with null where it has no point. Bare numbers carry no
  // names and stay as they are.
  const moved = [{ data: [a, b, null] }, { data: [a, null, c] }, { data: [5, 5] }]
  const [names, figures] = [{ type: 'category' }, { type: 'value' }]
  expect(nameAxes({ xAxis: names, yAxis: figures, series })).toMatchObject({ xAxis: named, series: moved })
  expect(nameAxes({ xAxis: figures, yAxis: names, series })).toMatchObject({ yAxis: named, series: moved })
  // One name twice in a series leaves no single place for it, so nothing is moved.
  const twice = { xAxis: names, yAxis: figures, series: [{ data: [a, a] }] }
  expect(nameAxes(twice)).toEqual(twice)
})

it('gives each of two pupils of the same name a bar of their own', () => {
  const [lea, noe] = ['Léa', 'Noé']
  const xAxis = { type: 'category' }
  const data = [lea, noe, lea]
  const drawn = {
    xAxis: { ...xAxis, data },
    series: [{ type: 'bar', data: [[0, 13], [1, 8], { value: [2, 9.5] }] }],
  }
  const points = [[lea, 13], [noe, 8], { value: [lea, 9.5] }]
  // Names give way to their index, so the second Léa stands at 2 instead of falling on 0.
  expect(nameAxes({ xAxis, series: { type: 'bar', data: points } })).toEqual(drawn)
  expect(nameAxes({ xAxis: drawn.xAxis, series: { type: 'bar', data: points } })).toEqual(drawn)
  // Dots may share a name, so a scatter series keeps its names.
  const dots = { xAxis: drawn.xAxis, series: { type: 'scatter', data: points } }
  expect(nameAxes(dots)).toEqual(dots)
  const named = [13, 8, 9.5].map((value, i) => ({ name: data[i], value }))
  expect(nameAxes({ xAxis, series: { type: 'bar', data: named } }).xAxis).toEqual(drawn.xAxis)
})

// A list with all names sets the order. Else dates are sorted by number, W9 before W10, and other
// names are added at the end.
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
  expect(nameAxes({ xAxis: { type: 'category' }, series }).xAxis).toEqual({ type: 'category', data })
})

it('counts the names at the side, not the cells of a heat map', () => {
  const table = {
    dataset: {
      source: [
        ['Mon', '8h', 3],
        ['Mon', '9h', 4],
      ],
    },
    yAxis: { type: 'category' },
  }
  // Both rows hold a number, so neither is taken for a header and both count.
  expect(countRows({ ...table, xAxis: { type: 'value' } })).toBe(2)
  expect(countRows({ ...table, xAxis: [{ type: 'category' }] })).toBe(0)
})

it('finds years among the names of an axis, and names along one without a type', () => {
  const place = (names: unknown[], ...data: unknown[]) =>
    nameAxes({ xAxis: { type: 'category', data: names }, yAxis: {}, series: { data } }).series
  // With two names, 2026 can't be an index, so it is looked up as a name and becomes 1.
  expect(place(['2025', '2026'], [2026, 5], { value: [2025, 7] })).toEqual([
    { data: [[1, 5], { value: [0, 7] }] },
  ])
  // Here 1 is below the number of names and already an index; 2025 belongs to the other axis.
  expect(place(['a', 'b'], [1, 2025])).toEqual({ data: [[1, 2025]] })
  const source = [
    ['city', 'sold'],
    ['Rome', 5],
  ]
  const typeOf = (option: object) => nameAxes({ xAxis: {}, dataset: { source }, ...option }).xAxis
  expect(typeOf({ yAxis: {} })).toEqual({ type: 'category' })
  // The names already have the other axis, so this one gets no type.
  expect(typeOf({ yAxis: { type: 'category' } })).toEqual({})
})
