/*
 * Checks which written values of a chart become numbers, and how many are counted as unread or as
 * losses in a pie. `readFigures` settles the decimal sign for values that stand together, so a
 * text depends on its neighbours: "1.234" is doubtful beside "7,5", but 1234 beside "12,5 %".
 * Series and tables share that reader, yet count what stays unread by different rules.
 */
import { expect, test } from 'vitest'
import type { DecimalSign } from '../../tables/written-figures'
import { readFigures } from './chart-figures'

const names = { type: 'category', data: ['1,234', 'b'] }
const figures = { type: 'value' }

// The last two columns are what is drawn and how many texts stay unread. A doubtful "1.234"
// becomes NaN while "7,5" stays a text, and both count; "12" and "76917.80" may stay texts,
// because `Number` can read them.
test.each([
  [
    'amounts of a pie',
    {},
    [{ name: 'A', value: '1,234' }, { value: '$5.50' }],
    [{ name: 'A', value: 1234 }, { value: 5.5 }],
    0,
  ],
  ['shares, gaps and exact numbers', {}, ['12.5%', '-', null, '76917.80'], [12.5, '-', null, '76917.80'], 0],
  ['Chinese units', {}, ['1.2亿', '8,587.59万', '9人'], [120000000, 85875900, '9人'], 1],
  ['points with a name', { xAxis: names, yAxis: figures }, [['1,234', '1,234']], [['1,234', 1234]], 0],
  ['points that are names', { xAxis: names, yAxis: names }, ['b', '1,234'], ['b', '1,234'], 0],
  ['names with commas', { xAxis: names, yAxis: figures }, [['2,4-D', '1,234']], [['2,4-D', '1,234']], 1],
  [
    'addresses',
    { xAxis: names, yAxis: figures },
    [['203.104.123.220', '1,234']],
    [['203.104.123.220', 1234]],
    0,
  ],
  ['figures that may be thousands', {}, ['1.234', 1.234, '7,5', '12'], [Number.NaN, 1.234, '7,5', '12'], 2],
  ['numbers of a database', {}, ['1.234', '12.500'], ['1.234', '12.500'], 0],
  ['losses in brackets', {}, ['1,234', '(250)'], [1234, -250], 0],
  ['decimal commas', {}, ['1.234', '1,234', '12,5 %', 'NaN'], [1234, 1.234, 12.5, 'NaN'], 1],
])(
  'a chart draws what is clearly a number, and counts what is not: %s',
  (_what, axes, data, read, unread) => {
    const { option, ...rest } = readFigures({ ...axes, series: [{ data }] }, '.')
    expect(option.series).toEqual([{ data: read }])
    // "(250)" becomes -250, yet `negative` stays 0, as losses are counted only in a series of type
    // pie.
    expect(rest).toEqual({ unread, negative: 0 })
  },
)

test.each([
  [
    'names of its rows and columns',
    '.',
    [
      ['Size', '2015', '2016'],
      ['1,000', '1,234', '5%'],
    ],
    [
      ['Size', '2015', '2016'],
      ['1,000', 1234, 5],
    ],
  ],
  [
    'sizes beside figures with decimal commas',
    ',',
    [
      { size: 'S', sold: '1.234', share: '1,234' },
      { size: 'M', sold: '9', share: '12,5' },
    ],
    [
      { size: 'S', sold: 1234, share: 1.234 },
      { size: 'M', sold: 9, share: 12.5 },
    ],
  ],
])('of a table stay the %s', (_what, usual, source, read) => {
  // The series has no `data`, so it is passed on as it is and only the table is worked on.
  const { option } = readFigures({ dataset: { source }, series: { type: 'pie' } }, usual as DecimalSign)
  expect(option.dataset).toEqual({ source: read })
})

test('a table tells how many of its figures may be thousands', () => {
  const count = (...sold: string[]) => {
    const source = [['city', 'sold'], ...sold.map((each) => ['Oslo', each])]
    return readFigures({ dataset: { source } }, '.').unread
  }
  // "987" has no decimals, so the column isn't taken for a database's and "1.234" becomes NaN,
  // which counts; beside "12.500", both are kept as they are.
  expect(count('1.234', '987')).toBe(1)
  expect(count('1.234', '12.500')).toBe(0)
})

test('a first row of figures written as texts is no header where the columns are named apart', () => {
  const read = (dimensions: unknown[], source: unknown[]) =>
    readFigures({ dataset: { dimensions, source } }, '.')
  // As a first row of texts alone, North and 5.50 would pass for the header, so the names are put
  // before them. In `withGap`, null counts as a figure, too; a header that is already there isn't
  // doubled.
  const rows = [
    ['North', '5.50'],
    ['South', '6.00'],
  ]
  const withGap = [['North', null], ...rows]
  const header = ['region', 'sold']
  const named = { option: { dataset: { source: [header, ...rows] } } }
  expect(read(['region', { name: 'sold' }], rows)).toMatchObject(named)
  expect(read(header, [header, ...rows])).toMatchObject(named)
  expect(read(header, withGap)).toMatchObject({ option: { dataset: { source: [header, ...withGap] } } })
})

test('a loss is no part of a pie, and the heat of a map is a figure', () => {
  const data = [{ name: 'Oslo', value: '-1,500' }, { value: 5 }]
  expect(readFigures({ series: { type: 'pie', data } }, '.')).toMatchObject({ negative: 1, unread: 0 })
  // With names on both axes, only the type heatmap marks the third value as a figure; the first
  // two tell the place.
  const map = { type: 'heatmap', data: [['b', 'b', '1,234']] }
  expect(readFigures({ xAxis: names, yAxis: names, series: map }, '.').option.series).toMatchObject({
    data: [['b', 'b', 1234]],
  })
})
