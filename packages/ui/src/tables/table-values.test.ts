/*
 * Checks how a value is turned into text for display, search and CSV, and how its kind is told.
 * Display rounds and groups by type and language, while CSV keeps the exact text, and search looks
 * through both. Formatters are cached by type, currency, decimals, language and notation, and the
 * cases share that cache.
 */
import { ExactNumber } from '@lumet/core/exact-json'
import { expect, it } from 'vitest'
import type { TableColumn } from './table-types'
import { formatCell, isNumeric, readTruth, searchRows, toCsv } from './table-values'

// The number of decimals decides: 0.0125 has four, which a share may keep, so it gives 1.25%,
// while 0.0014925373 has ten and is rounded to 0.15%. Below 0.001, three significant digits are
// kept instead, unless the value is a leftover of inexact sums, which shows as 0 without a minus.
it.each([
  [1250000, 'currency', '1,250,000'],
  [12.5, 'currency', '12.50'],
  [new ExactNumber('10.00'), 'currency', '10.00'],
  [new ExactNumber('1234567890123456789'), 'number', '1,234,567,890,123,456,789'],
  [new ExactNumber('10.00'), 'number', '10.00'],
  [new ExactNumber('10.00'), 'value', '10.00'],
  [0.0125, 'percent', '1.25%'],
  [0.0014925373, 'percent', '0.15%'],
  [1234.5, 'number', '1,234.5'],
  ['n/a', 'number', 'n/a'],
  ['1234.50', 'currency', '1,234.50'],
  ['0.62904', 'percent', '62.9%'],
  [0.93745, 'number', '0.93745'],
  ['0.93745', 'number', '0.93745'],
  [100 / 3, 'number', '33.3333'],
  [0.1 + 0.2, 'number', '0.3'],
  ['007', 'number', '007'],
  [0.0000123, 'number', '0.0000123'],
  [-8.903523e-4, 'number', '-0.0008903523'],
  [1.4e-12, 'number', '1.4E-12'],
  [0.1 + 0.2 - 0.3, 'number', '0'],
  [0.3 - 0.1 - 0.2, 'number', '0'],
  [0.0004, 'currency', '0.0004'],
  [0.00042, 'percent', '0.042%'],
  [0.1 + 0.2, 'value', '0.30000000000000004'],
  [{ a: 1 }, 'text', '{"a":1}'],
  [null, 'currency', ''],
] as const)('writes %j as %s', (value, type, text) => {
  expect(formatCell(value, { type }, 'en')).toBe(text)
})

it('writes an amount in the currency of its column', () => {
  const format = (currency: string) => formatCell(1250.5, { type: 'currency', currency }, 'en')
  // Intl throws on "euros", which is no currency code, and the amount is then written without a
  // sign.
  expect(['EUR', 'JPY', 'euros'].map(format)).toEqual(['€1,250.50', '¥1,251', '1,250.50'])
  expect(formatCell('0.00020', { type: 'currency', currency: 'EUR' }, 'en')).toBe('€0.0002')
})

it('writes figures as spreadsheets in Austria read them', () => {
  expect(formatCell(1234.5, { type: 'number' }, 'de-AT')).toBe('1.234,5')
})

it('takes a written "false" for what it says, and a missing value for neither', () => {
  expect([true, 'True', 't', '是', 1].map(readTruth)).toEqual(Array(5).fill(true))
  expect([false, 'False', 'f', '否', '0', 0].map(readTruth)).toEqual(Array(6).fill(false))
  expect([null, undefined, '', 'n/a'].map(readTruth)).toEqual(Array(4).fill(undefined))
})

const columns: TableColumn[] = [
  { key: 'id', label: 'Id', type: 'value' },
  { key: 'name', label: 'Name, full', type: 'text' },
]
const rows = [
  { id: '10', name: 'b' },
  { id: null, name: 'x "y"' },
  { id: '9007199254740993', name: 'Ä' },
]

it('takes a column of numbers in texts for one of numbers', () => {
  // The missing id is left out of the check rather than counted against the column.
  expect(columns.map((column) => isNumeric(column, rows))).toEqual([true, false])
})

it('finds what is shown, and writes exact values as CSV', () => {
  // Only the formatted 1,250 contains the wanted text; the raw 1250 does not.
  expect(searchRows([{ id: 1250 }], [{ key: 'id', label: '', type: 'currency' }], '1,2', 'en')).toHaveLength(
    1,
  )
  const share = { key: 'id', label: '', type: 'percent' } as const
  expect(searchRows([{ id: 0.188 }], [share], '18,8 %', 'de')).toHaveLength(1)
  expect(toCsv(columns, [{ id: null, name: '' }])).toBe('Id,"Name, full"\n,""')
  expect(toCsv(columns, rows.slice(1, 3))).toBe('Id,"Name, full"\n,"x ""y"""\n9007199254740993,Ä')
})
