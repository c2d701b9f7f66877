import { expect, it } from 'vitest'
import { sortRows } from './sort-rows'

it('orders by size and leaves empty cells at the end', () => {
  const rows = ['10', null, '9007199254740993', '9', '9007199254740992.5'].map((id) => ({ id }))
  const ids = (isDescending: boolean) => sortRows(rows, { key: 'id', isDescending }, 'en').map(({ id }) => id)
  expect(ids(false)).toEqual(['9', '10', '9007199254740992.5', '9007199254740993', null])
  expect(ids(true)).toEqual(['9007199254740993', '9007199254740992.5', '10', '9', null])
  const odd = ['NaN', 5, 'Infinity', -5, '-Infinity'].map((id) => ({ id }))
  expect(sortRows(odd, { key: 'id', isDescending: false }, 'en').map(({ id }) => id)).toEqual([
    '-Infinity',
    -5,
    5,
    'Infinity',
    'NaN',
  ])
})

it.each([
  ['amounts', ['-$1,200.00', '-$5.00', '$900.50', '$1,000.00']],
  ['amounts with a comma', ['-1.200,00 €', '-5,00 €', '900,50 €', '1.000,00 €', '1\u202F100,00 €']],
  ['amounts in Chinese units', ['-3万', '￥12,800', '9万', '8,587.59 万元', '1.2亿', '1万亿元']],
  ['whole amounts', ['12 €', '987 €', '1.234 €']],
  ['shares', ['2.5%', '12%']],
  ['changes', ['−12 %', '-5.4 %', '+3.2%', '+74.1 %']],
  ['shares with a comma', ['−5,4 %', '9 %', '12,25 %', '12,5 %']],
  ['days with points', ['31.12.2025', '02.01.2026 23:59', '1.12.2026']],
  ['days with strokes', ['31/12/2025', '02/01/2026', '01/12/2026']],
  ['numbers beside one with a remark', ['0.25', '0.5', '1.25', '1.3', '2 (estimated)']],
  ['versions', ['1.2', '1.9', '1.9.5', '1.10', '1.10.1']],
  ['days without an end', ['-infinity', '2024-10-27', '294276-12-31', 'infinity']],
  [
    'spans of time',
    ['-1 days +02:00:00', '00:30:00', '10:00:00', '1 day 02:00:00', '1 mon', '1 year 2 mons'],
  ],
  [
    'moments',
    [
      '0044-03-15 BC',
      '1883-11-18 12:57:26+00:53:28',
      '2024-10-27',
      '2024-10-27 02:30:00.25+02',
      '2024-10-27 02:30:00.5+02',
      '2024-10-27 02:15:00+01',
      '2024-10-27T02:00:00Z',
      'infinity',
    ],
  ],
  ['numbers without an end', ['-Infinity', '9'.repeat(400), 'Infinity']],
])('orders %s by what they say', (_what, values) => {
  const rows = values.toReversed().map((id) => ({ id }))
  expect(sortRows(rows, { key: 'id', isDescending: false }, 'en').map(({ id }) => id)).toEqual(values)
})
