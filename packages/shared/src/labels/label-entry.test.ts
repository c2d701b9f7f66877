/*
 * Takes entries apart into id, raw text and typed value, joins them again, and checks validation
 * and display. Reading goes by the form of the text, whereas validation goes by the value type
 * passed in, so the two are tested separately. Dates are read and written in UTC, which keeps the
 * results the same in any time zone.
 */
import { expect, test } from 'vitest'
import {
  extractLabelId,
  formatDisplayValue,
  formatLabelEntry,
  parseLabelEntry,
  validateLabelValue,
  type ParsedLabelEntry,
} from './label-entry'

// The first `::` splits an entry, so `project::a::b` keeps `a::b` as its value. Without a
// separator there is no raw value at all, while `project::` has an empty one.
test.each<[string, ParsedLabelEntry]>([
  ['bug', { id: 'bug' }],
  ['priority::3', { id: 'priority', rawValue: '3', value: 3 }],
  ['::x', { id: '', rawValue: 'x', value: 'x' }],
  ['project::', { id: 'project', rawValue: '', value: '' }],
  ['project::a::b', { id: 'project', rawValue: 'a::b', value: 'a::b' }],
  ['due::2026-01-05', { id: 'due', rawValue: '2026-01-05', value: new Date('2026-01-05T00:00:00Z') }],
  ['due::2026-02-30', { id: 'due', rawValue: '2026-02-30', value: '2026-02-30' }],
  [
    'due::2026-02-30T10:00',
    { id: 'due', rawValue: '2026-02-30T10:00', value: new Date('2026-03-02T10:00:00Z') },
  ],
])('the entry %s is read, and written back unchanged', (entry, parsed) => {
  expect(parseLabelEntry(entry)).toEqual(parsed)
  expect(extractLabelId(entry)).toBe(parsed.id)
  // The raw text is passed, not the typed value: the date read from `2026-02-30T10:00` would be
  // written as `2026-03-02T10:00`.
  expect(formatLabelEntry(parsed.id, parsed.rawValue)).toBe(entry)
})

test('typed values are written in the shortest form', () => {
  // Seconds are cut before the time is compared with `00:00`, so half a minute past midnight still
  // gives a bare day.
  expect(formatLabelEntry('due', new Date('2026-01-05T00:00:30Z'))).toBe('due::2026-01-05')
  expect(formatLabelEntry('due', new Date('2026-01-05T09:07:00Z'))).toBe('due::2026-01-05T09:07')
  expect(formatLabelEntry('priority', 2.5)).toBe('priority::2.5')
})

// Each row holds a type, the texts it accepts and those it refuses. 2028 is a leap year and 2026
// is not; `24:00` is the end of a day, but no minute follows it.
test.each([
  ['number', ['7', '-7', '0.5', '007'], ['+7', '.5', '7.', '1e3', '1,000', '']],
  [
    'date',
    ['2028-02-29', '2026-02-30T10:00', '2026-01-05T24:00'],
    ['2026-02-29', '2026-13-01T10:00', '2026-01-05T24:01', '2026-1-5', 'soon'],
  ],
  ['string', ['', 'anything'], []],
] as const)('a %s value', (type, accepted, refused) => {
  for (const raw of accepted) expect(validateLabelValue(raw, type), raw).toBe(true)
  for (const raw of refused) expect(validateLabelValue(raw, type), raw).toBe(false)
})

test('a date is shown in short form, and a text in its place as it is', () => {
  expect(formatDisplayValue('2026-01-05', 'date')).toBe('Jan 5, 2026')
  expect(formatDisplayValue('next week', 'date')).toBe('next week')
  expect(formatDisplayValue('2026-01-05', 'string')).toBe('2026-01-05')
})
