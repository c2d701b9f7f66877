/*
 * Gives sortRows one column of values and compares the order that comes back. Sizes decide first
 * and the language's collation breaks ties, except in columns taken for codes, where collation
 * alone decides. Empty cells are set aside before sorting and appended afterwards, so the
 * direction doesn't move them.
 */
import { expect, it } from 'vitest'
import { sortRows } from './sort-rows'

it('orders by size and leaves empty cells at the end', () => {
  // As floating-point numbers, 9007199254740993 and 9007199254740992.5 are the same. The tie is
  // broken by their digits, padded to equal decimals: 90071992547409930 against 90071992547409925.
  const rows = ['10', null, '9007199254740993', '9', '9007199254740992.5'].map((id) => ({ id }))
  const ids = (isDescending: boolean) => sortRows(rows, { key: 'id', isDescending }, 'en').map(({ id }) => id)
  expect(ids(false)).toEqual(['9', '10', '9007199254740992.5', '9007199254740993', null])
  expect(ids(true)).toEqual(['9007199254740993', '9007199254740992.5', '10', '9', null])
  // Both n/a and the dash count as empty, so they keep the order they came in, even when
  // descending.
  const gaps = ['n/a', '7', '–', '10'].map((id) => ({ id }))
  expect(sortRows(gaps, { key: 'id', isDescending: true }, 'en').map(({ id }) => id)).toEqual([
    '10',
    '7',
    'n/a',
    '–',
  ])
  // Numbers and texts are mixed on purpose: only texts go through the column's reader, yet both
  // must end up on one scale. NaN is not among the empty texts, so it is sorted with the rest.
  const odd = ['NaN', 5, 'Infinity', -5, '-Infinity'].map((id) => ({ id }))
  expect(sortRows(odd, { key: 'id', isDescending: false }, 'en').map(({ id }) => id)).toEqual([
    '-Infinity',
    -5,
    5,
    'Infinity',
    'NaN',
  ])
})

// Each list is written in its expected ascending order and is one whole column, as the other
// values decide how one is read. 1.10 Tests follows 1.2 Work because 1.1 stands there as well,
// which makes them chapters. 7d comes before 10h among classes, though as spans of time seven days
// would be longer. Among the moments, 02:30:00.5+02 precedes 02:15:00+01, being 00:30 and 01:15 in
// UTC.
it.each([
  ['amounts', ['-$1,200.00', '-$5.00', '$900.50', '$1,000.00']],
  ['amounts with a comma', ['-1.200,00 €', '-5,00 €', '900,50 €', '1.000,00 €', '1\u202F100,00 €']],
  [
    'amounts in Chinese units',
    ['-3万', '900', '2.5千', '￥12,800', '9万', '3千万', '8,587.59 万元', '1.2亿', '1万亿元'],
  ],
  ['amounts of full width', ['（６，０００）', '９.４', '3,000', '３，４６０万', '1.2亿']],
  ['Chinese quarters', ['2025年第四季度', '2026年一季度', '2026年二季度', '2026年第三季度']],
  ['Chinese weeks', ['第一周', '第二周', '第十周', '第十二周', '第二十周', '第二十一周']],
  ['whole amounts', ['12 €', '987 €', '1.234 €']],
  ['amounts in thousands and millions', ['$900', '$850K', '$1.2M', '$2B']],
  ['amounts with codes', ["CHF -1'234.50", 'CHF 5.00', 'CHF 900.50', 'CHF 1’000.00']],
  ['losses in brackets', ['($1,200.00)', '(5.00)', '900.50', '1,000.00']],
  ['Indian amounts', ['₹999', '₹15,209', '₹2,74,209']],
  ['measures with a comma', ['7,5 kg', '987 kg', '1.234,5 kg']],
  ['sizes of files', ['8192 bytes', '16 kB', '9800 kB', '11 MB', '1.5 GB']],
  ['about how many', ['~950', '~1,200']],
  ['how long something took', ['45s', '8 min', '1h 05m', '1 h 20 min', '1 d 2 h']],
  ['how long statements took', ['12 µs', '39.7 ms', '850 ms', '1,204 ms', '4.2 s', '1.5 min', '2 min 7 s']],
  ['how long steps took', ['5 s', '10s', '1m', '90 s']],
  ['how much sooner statements end', ['−2 s', '-850 ms', '+12 ms', '+1.3 s']],
  ['how long statements took, with a comma', ['850 ms', '1,2 s', '2,15 s']],
  ['powers of ten', ['1.4 × 10⁻¹²', '7.4e-10', '10⁻⁸', '<2,1×10^-5', '0.5', '1.2e3', '5.2e+7', '3 · 10⁹']],
  ['shares', ['2.5%', '12%']],
  ['changes', ['−12 %', '-5.4 %', '+3.2%', '+74.1 %']],
  ['shares with a comma', ['−5,4 %', '9 %', '12,25 %', '12,5 %']],
  [
    'days with points',
    ['31.12.2025', '02.01.2026 9:05', '02.01.2026 23:59', '1.12.2026 (open)', '2.12.2026'],
  ],
  [
    'moments of German instruments',
    ['03.01.2027 05:59:55', '03.01.2027 05:59:55,12', '03.01.2027 05:59:55,5'],
  ],
  ['moments with strokes', ['2026/11/01 05:59:55.12', '2026/11/01 05:59:55.5']],
  ['days in words', ['Dec 31, 2025', '2 January 2026', 'March 2026', 'Apr 5, 2026']],
  ['months', ['January', 'Feb', 'March', 'May', 'December', 'Total']],
  ['days with their weekdays', ['Thu, Dec 31, 2026', 'Mon, 04.01.2027', 'Fri 08.01.2027', 'Mon, 11.01.2027']],
  ['lessons', ['Fri 2', 'Mon 1', 'Mon 3']],
  ['weeks', ['KW 52/2026', 'KW 53/2026', 'KW 1/2027']],
  ['quarters', ['Q3 2024', 'Q4 2024', 'Q1 2025']],
  ['months in figures', ['09.2024', '12.2024', '01.2025']],
  ['times of day', ['12:05 AM', '9:30 AM', '12:10 PM', '1:05 PM']],
  ['names that begin with figures', ['3M', '7-Eleven', 'Anna']],
  ['classes', ['7a', '7d', '7h', '10a', '10h']],
  ['houses', ['9', '12', '12a', '12b', '100']],
  ['houses with a second door', ['1', '2', '2B', '3', '10']],
  ['days with strokes', ['31/12/2025', '02/01/2026', '01/12/2026']],
  ['numbers beside one with a remark', ['0.25', '0.5', '1.25', '1.3', '2 (estimated)']],
  ['ages', ['<18', '18-24', '25-34', '>65']],
  ['groups of days', ['0 days', '1 day', '2-3 days', '30+ days']],
  ['chapters', ['1.1 Plans', '1.2 Work', '1.10 Tests']],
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
  // Reversed, so that a sort which leaves rows alone fails. The sort is stable, so two values
  // wrongly taken for equal would keep the reversed order and fail as well.
  const rows = values.toReversed().map((id) => ({ id }))
  expect(sortRows(rows, { key: 'id', isDescending: false }, 'en').map(({ id }) => id)).toEqual(values)
})

// By the alphabet, Februar would come first, so this order shows that the months were recognised.
// Each name is tried in a column of its own.
it('knows an Austrian January by both of its names', () => {
  for (const january of ['Jänner', 'Januar']) {
    const rows = ['Februar', january, 'März'].map((id) => ({ id }))
    const sorted = sortRows(rows, { key: 'id', isDescending: false }, 'de-AT')
    expect(sorted.map(({ id }) => id)).toEqual([january, 'Februar', 'März'])
  }
})

// With the day first, 4 October comes before 3 November; with the month first, March 11 comes
// before April 10. Neither date has a part above 12 that would settle it, so the language has to.
it('reads 03/11/2026 as people do in their country', () => {
  const rows = ['04/10/2026', '03/11/2026'].map((id) => ({ id }))
  const first = (language: string) => sortRows(rows, { key: 'id', isDescending: false }, language)[0]?.id
  expect(['en-IN', 'en'].map(first)).toEqual(['04/10/2026', '03/11/2026'])
})
