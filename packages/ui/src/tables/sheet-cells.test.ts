/*
 * Looks for fragments of the generated HTML that tell a spreadsheet whether a cell is a figure, a
 * day or a text. The cases come in three layouts: a value alone in a database column, two values
 * in neighbouring columns, and two in one column. The layout matters because the decimal sign is
 * sought in what surrounds a value, and a column's marker also checks its texts for codes, numbers
 * to call and currencies.
 */
import { expect, it } from 'vitest'
import { toSheetCells, toSheetTable } from './sheet-cells'
import { findColumnDecimals } from './column-decimals'

it.each([
  ['1.234', 'sdval="1.234"'],
  [1e-7, 'sdnum="1033;0;0.00E+00" x:num="1e-7"'],
  [-0.01116779, 'sdnum="1033;10249;0.00000000"'],
  ['14.2857142857142857', 'sdval="14.285714285714286"'],
  ['123456789012345678', '"\\@"'],
  ['1234567890123456.78', '"\\@"'],
  ['007', '"\\@"'],
  ['００７', '"\\@"'],
  ['１，２３４．５％', 'sdval="12.345"'],
  ['١٬٢٣٤٫٥', 'sdval="1234.5"'],
  ['01.2024', '"\\@"'],
  ['=1+1', '"\\@"'],
  ['Infinity', '"\\@"'],
  ['0001-01-01', '"\\@"'],
  ['2026年2月3日', 'sdval="46056" sdnum="1033;2052;YYYY&quot;年&quot;M&quot;月&quot;D&quot;日&quot;"'],
  ['2026年2月31日', '"\\@"'],
  ['2024-10-27', 'sdval="45592" sdnum="1033;1033;YYYY-MM-DD"'],
  ['2024-10-27 12:00:00', 'sdval="45592.5"'],
  ['2024-10-27 23:59:59.999999', 'sdval="45592.99999998843" sdnum="1033;1033;YYYY-MM-DD HH:MM:SS.000"'],
  ['1,234.567%', 'x:num="12.34567" style=\'mso-number-format:"0\\.000%"'],
  ['-$1,234.50', 'sdval="-1234.5" sdnum="1033;1033;[$$-409]#,##0.00;[RED]-[$$-409]#,##0.00"'],
  ['171 234 567', '"\\@"'],
  ['1.234 €', '"\\@"'],
  ['¥9,800万', 'x:num="98000000" style=\'mso-number-format:"\\0022\\¥\\0022\\#\\,\\#\\#0"\''],
  ['02:30:00', 'sdnum="1033;1033;[HH]:MM:SS"'],
  ['12024-10-27', '"\\@"'],
  ['1.10', 'x:num="1.1"'],
])('tells spreadsheets how to read %s', (value, mark) => {
  const sheet = toSheetCells([{ key: 'a', label: '<b>', type: 'value' }], [{ a: value }], true)
  expect(sheet).toContain('&lt;b&gt;</td>')
  // Index 1 is the header, which has the mark of a text itself and would satisfy those cases if
  // the whole sheet were searched.
  expect(sheet.split('<tr>')[2]).toContain(mark)
})

// A neighbour can settle what a figure means: 1.234 is 1234 beside 7,5 %, but stays a text beside
// 007. Both $5.20 and €7.10 are figures here, as currencies are compared only within a column.
it.each([
  ['1.234', '007', '"\\@"\'>1.234'],
  ['1.234', '7,5 %', 'sdval="1234"'],
  ['3.11', '7,5 %', '"\\@"\'>3.11'],
  ['1.10', '5', 'sdval="1.1" sdnum="1033;0;0.00"'],
  ['5,20 €', '−1.234,50 €', 'sdval="-1234.5" sdnum="1033;0;#,##0.00"'],
  ['7.250 €', '99,50 €', 'sdval="7250" sdnum="1033;0;#,##0"'],
  ['$5.20', '€7.10', 'sdval="7.1" sdnum="1033;0;#,##0.00"'],
  ['7,5 %', '0,004', 'sdval="0.004" sdnum="1033;6156;0,000"'],
  ['1,234', '12.5%', 'sdval="1234"'],
  ['1,234', '5,678,901', 'sdval="1234"'],
  ['1.234', '007', '"\\@"\'>007'],
  ['1.50', '\u22127.25', 'sdval="-7.25"'],
  ['1.50', '+12.5%', 'sdval="0.125"'],
  ['1.50', '+4915112345', '"\\@"\'>+49'],
  ['120', '+1-555-1234', '"\\@"\'>+1'],
  ['7,5', '203.104.123.220', '"\\@"\'>203'],
  ['120', '3.11.2026', 'sdval="46329" sdnum="1033;1031;TT.MM.JJJJ" x:num="46329"'],
  ['120', '03.11.2026 18:00', 'sdval="46329.75" sdnum="1033;1031;TT.MM.JJJJ HH:MM:SS"'],
  ['120', '31.02.2026', '"\\@"\'>31'],
  ['120', '03/11/2026', '"\\@"\'>03'],
  ['120', '10-12', '"\\@"\'>10-12'],
  ['1.234', '\u2212120', 'sdval="-120"'],
  ['120', '1E5', '"\\@"\'>1E5'],
])('reads of the written cells %s and %s what is clear', (a, b, expected) => {
  const decimals = findColumnDecimals([[a], [b]], '.')
  const columns = ['a', 'b'].map((key, i) => ({
    key,
    label: key,
    type: 'text' as const,
    decimal: decimals[i],
  }))
  // For texts, the fragment runs on into the content, which tells whose mark of the two cells was
  // found.
  expect(toSheetCells(columns, [{ a, b }], false)).toContain(expected)
})

it('shows people in a text what the page shows, and spreadsheets the figures', () => {
  const columns = (['percent', 'number'] as const).map((type) => ({ key: type, label: '2026', type }))
  // Only cells marked as figures are shown in the given language. The share becomes 62,9 % while
  // x:num keeps 0.62904; the 17 digits are marked as a text and so appear ungrouped.
  const table = toSheetTable(columns, [{ percent: 0.62904, number: '12345678901234567' }], true, 'de')
  expect(table).toContain('sdnum="1033;6156;0,0%" x:num="0.62904">62,9\u00a0%</td>')
  expect(table).toContain('>12345678901234567</td>')
  expect(table).toContain('>2026</td>')
})

it('keeps the signs of a column with several currencies', () => {
  const columns = [{ key: 'a', label: 'a', type: 'text', decimal: '.' } as const]
  const rows = [{ a: '$5' }, { a: '€7' }]
  expect(toSheetCells(columns, rows, false)).toContain('"\\@"\'>€7')
})

// Now both values are rows of one column. 601 234 567 is a number to call unless a text with fewer
// than nine digits stands in the column, as 987 654 does beside 123 456 789. 0100 makes a code of
// 1000, too.
it.each([
  ['(1,234.50)', '120', 'sdval="-1234.5"'],
  ['$(1,234)', '$120', 'sdval="-1234"'],
  ['(2.5)%', '7.5%', 'x:num="-0.025"'],
  ['(1.234)', '7,50 €', 'sdval="-1234"'],
  ['(250)', '(1,234)', 'sdval="-250"'],
  ['(1)', '(2)', '"\\@"\'>(1)'],
  ['(12.50)', '(8.25)', 'sdval="-12.5"'],
  ['250.00-', '1\u2019234.50', 'sdval="-250"'],
  ['1.250,00- €', '99,50 €', 'sdval="-1250"'],
  ['CHF 120.\u2013', 'CHF 99.50', 'sdval="120"'],
  ['Fr. 120.50-', 'Fr. 99.50', 'sdval="-120.5"'],
  ['1 234,50 zł', '99,50 zł', 'sdval="1234.5"'],
  ['1 234', '987', 'sdval="1234"'],
  ['601 234 567', '602 345 678', '"\\@"\'>601'],
  ['+49 171 234 567', '112', '"\\@"\'>+49'],
  ['123 456 789', '987 654', 'sdval="123456789"'],
  ['1000', '0100', '"\\@"\'>1000'],
  ['2-', '1', '"\\@"\'>2-'],
  ['2-', '1.75', '"\\@"\'>2-'],
])('reads %s beside %s in a column', (loss, other, expected) => {
  // Written as no German does, a figure such as 1'234.50 is clear all the same.
  const [decimal] = findColumnDecimals([[loss, other]], other.includes('\u2019') ? ',' : '.')
  const columns = [{ key: 'a', label: 'a', type: 'text', decimal } as const]
  expect(toSheetCells(columns, [{ a: loss }, { a: other }], false)).toContain(expected)
})
