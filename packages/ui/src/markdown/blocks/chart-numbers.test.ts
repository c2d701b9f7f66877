/*
 * Checks that numbers on axes, labels and marks are written in the language of the page, without
 * digits that tell nothing. Apart from `writeNumber`, the functions return formatters within the
 * option, so the cases take these out and call them with points as the chart would. Names and
 * places must come through without being written as numbers.
 */
import { expect, test } from 'vitest'
import { writeAxis, writeLabels, writeNumber } from './chart-numbers'

// Rounded to 15 digits, -1/3 still has more than 10 decimals, so at most four are kept, or three
// significant digits below 0.001. A text keeps its last zero, and "007" isn't taken for a number.
test.each([
  [1234.5, 'en', '1,234.5'],
  [1234.5, 'de', '1.234,5'],
  ['76917.80', 'de', '76.917,80'],
  [-0.000012, 'de', '-0,000012'],
  [123456789.12000002, 'en', '123,456,789.12'],
  [-1 / 3, 'en', '-0.3333'],
  ['0.00001234567890123', 'en', '0.0000123'],
  ['007', 'de', '007'],
  [null, 'de', '-'],
])('%j in %s is %s', (value, language, text) => expect(writeNumber(value, language)).toBe(text))

test('an axis keeps its own words around its numbers, and its names', () => {
  const axis = writeAxis({ axisLabel: { formatter: '{value} €' } }, 'de')
  const { formatter } = (axis as { axisLabel: { formatter: (value: number) => string } }).axisLabel
  expect(formatter(5000)).toBe('5.000 €')
  // `data` without a type means an axis of names, which is handed back as the same object.
  const names = { data: ['2024'] }
  expect(writeAxis(names, 'de')).toBe(names)
})

test.each([
  [{ type: 'bar', label: { show: true } }, '1.234,5'],
  [{ type: 'pie', label: { formatter: '{b}: {c} € ({d}%)' } }, 'Köln: 1.234,5 € (12,5%)'],
])('the labels of %j are written as the page is', (series, text) => {
  const { label } = writeLabels({ ...series, data: [1234.5] }, 'de') as {
    label: { formatter: (point: object) => string }
  }
  expect(label.formatter({ name: 'Köln', value: 1234.5, percent: 12.5 })).toBe(text)
})

// `encode.value` goes before the side. Where the names of the columns are missing, the place
// counts along the keys of the row, so that 1 is `sold`.
test.each([
  ['x', { value: [1234.5, 'Köln'], encode: { x: [0], y: [1] } }],
  [
    'y',
    { value: { city: 'Köln', sold: 1234.5 }, encode: { x: [0], y: [1] }, dimensionNames: ['city', 'sold'] },
  ],
  ['y', { value: { city: 'Köln', sold: 1234.5 }, encode: { value: [1] }, dimensionNames: [] }],
  ['y', { value: ['Köln', 7, 1234.5], encode: { itemName: [0], value: [2] } }],
] as const)('a label tells only the figure along %s of %j', (side, point) => {
  const { label } = writeLabels({ type: 'bar', label: { formatter: '{c} €' } }, 'de', side) as {
    label: { formatter: (point: object) => string }
  }
  expect(label.formatter(point)).toBe('1.234,5 €')
})

test('the numbers of averages and highest values are written as the page is', () => {
  const average = { type: 'average', label: { formatter: 'Moyenne : {c}' } }
  const { markLine, markPoint } = writeLabels(
    { type: 'bar', markLine: { data: [average, { xAxis: 2022 }] }, markPoint: { data: [{ type: 'max' }] } },
    'de',
  ) as Record<'markLine' | 'markPoint', { label: Label; data: { label: Label }[] }>
  type Label = { formatter: (mark: object) => string }
  expect(markLine.data[0]!.label.formatter({ value: 12.03 })).toBe('Moyenne : 12,03')
  // The side is y by default, so a mark with only `xAxis` tells a place, and 2022 gets no
  // separator.
  expect(markLine.data[1]!.label.formatter({ value: 2022 })).toBe('2022')
  expect(markPoint.label.formatter({ value: 16.5 })).toBe('16,5')
  expect(markLine.label.formatter({ name: 'Ziel' })).toBe('Ziel')
})
