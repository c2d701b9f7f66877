/*
 * Checks how drawTable moves the rows of a table into the data of its series, and how nameSlices
 * points a pie at its first two columns. Both hand back the option as it was where the chart reads
 * the table rightly by itself, so several cases here expect no change.
 */
import { expect, it } from 'vitest'
import { drawTable, nameSlices } from './table-series'

const moments = [
  ['2026-12-31', 5, 6],
  ['2027-01-01', 7, 8],
]

it.each([
  ['rows', { source: [['day', 'sold', 'returned'], ...moments] }],
  ['rows without a header', { dimensions: ['day', { name: 'sold' }, 'returned'], source: moments }],
  ['records', { source: moments.map(([day, sold, returned]) => ({ day, sold, returned })) }],
])('draws each series of %s along the same time', (_, dataset) => {
  // Pairs of the shared time and one column. The first series without an encode takes column 1 and
  // the next column 2, while a name of its own, such as Back, stays.
  const data = (column: number) => moments.map((row) => [row[0], row[column]])
  const bySeries = (...series: object[]) => drawTable({ xAxis: { type: 'time' }, dataset, series }).series
  expect(bySeries({}, { name: 'Back' })).toMatchObject([
    { name: 'sold', data: data(1) },
    { name: 'Back', data: data(2) },
  ])
  // Compared with toEqual, as the encode must be gone once its columns are read into data.
  const returned = { name: 'returned', dimensions: ['day', 'returned'], data: data(2) }
  expect(bySeries({ encode: { x: 'day', y: 'returned' } })).toEqual([returned])
})

it('turns a table with a row for each series, and leaves a pie its own columns', () => {
  const source = [
    ['', '2026-12-31', '2027-01-01'],
    ['sold', 5, 7],
  ]
  // The pie gets no data, so the dataset must stay for it even though the line no longer needs it.
  const pie = { type: 'pie', encode: { itemName: 0, value: 1 } }
  const row = { type: 'line', seriesLayoutBy: 'row' }
  const drawn = drawTable({ xAxis: { type: 'time' }, dataset: { source }, series: [row, pie] })
  const data = moments.map((cells) => cells.slice(0, 2))
  expect(drawn).toMatchObject({ dataset: { source }, series: [{ name: 'sold', data }, pie] })
})

it('gives each series the next column that none before it took by itself', () => {
  const source = [
    ['day', 'open', 'close', 'low', 'high', 'volume'],
    ['2026-12-31', 1, 2, 3, 4, 5],
  ]
  // The first series names its column and uses up none. The candlestick then takes columns 1 to 4,
  // which leaves 5, the volume, to the bar.
  const series = [{ encode: { y: 'close' } }, { type: 'candlestick' }, { type: 'bar' }]
  expect(drawTable({ xAxis: { type: 'time' }, dataset: { source }, series }).series).toMatchObject([
    { data: [['2026-12-31', 2]] },
    { data: [['2026-12-31', 1, 2, 3, 4]] },
    { name: 'volume', data: [['2026-12-31', 5]] },
  ])
})

it('reads the rows of a table one by one where two have the same name', () => {
  const source = [
    ['no', 'pupil', 'test', 'homework'],
    [1, 'Léa', 13, 4.5],
    [2, 'Léa', 9.5, 15],
  ]
  const [names, figures] = [{ type: 'category' }, { type: 'value' }]
  const draw = (option: object) => drawTable({ dataset: { source }, xAxis: names, yAxis: figures, ...option })
  const standing = draw({ series: { type: 'bar', encode: { x: 'pupil', y: 'homework' } } })
  const rows = [
    ['Léa', 4.5],
    ['Léa', 15],
  ]
  // Both rows stay apart under their shared name, each with its own figure.
  expect(standing.series).toMatchObject([{ name: 'homework', data: rows }])
  const lying = {
    xAxis: figures,
    yAxis: names,
    series: { type: 'bar', encode: { x: 'homework', y: 'pupil' } },
  }
  // With the names on the y axis each pair is turned round, since x comes first in a point.
  expect(draw(lying).series).toMatchObject([{ name: 'homework', data: rows.map((row) => row.toReversed()) }])
  // Without an encode of its own, the bar leaves the table to the chart.
  const apart = { series: [{ type: 'bar' }] }
  expect(draw(apart)).toMatchObject({ dataset: { source }, ...apart })
})

it('names slices by the years of their rows', () => {
  const draw = (...source: object[]) => nameSlices({ dataset: { source }, series: { type: 'pie' } }).series
  const named = [{ type: 'pie', encode: { itemName: 0, value: 1 } }]
  expect(draw(['year', 'sold'], [2025, 5], [2026, 7])).toEqual(named)
  // Records work like lists. With more than one row the first is not checked, as it may be a
  // header, so its null does no harm.
  expect(draw({ year: '2025', sold: null }, { year: '2026', sold: '5' })).toEqual(named)
  const left = { type: 'pie' }
  // Left alone, since the second column holds cities and not figures.
  expect(draw([17, 'Oslo', 5], [18, 'Rome', 7])).toEqual(left)
  // Here and in the next case the second column is called name, so it is not taken for the
  // figures.
  expect(draw({ value: 5, name: '1' }, { value: 7, name: '2' })).toEqual(left)
  expect(draw(['value', 'name'], [5, 1], [7, 2])).toEqual(left)
  // Years in the second column but not in the first mean that the figures come first, so the pie
  // is left as it is.
  expect(draw(['sold', 'year'], [5, 2025], [7, 2026])).toEqual(left)
})
