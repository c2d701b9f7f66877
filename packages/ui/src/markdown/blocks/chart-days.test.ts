/*
 * Checks how a time axis names its days, how small its steps may be and what its pointer tells,
 * all of which `nameDays` derives from the moments of the series. Each case hands over a small
 * axis with a few points and looks only at the part of the result that matters. The cases with
 * exact pointer texts set `useUTC`, so that the clock of the machine has no say.
 */
import { expect, it } from 'vitest'
import { nameDays, timeNames } from './chart-days'

it('names weeks and the last days of months, not the days and months beside them', () => {
  const source = [
    ['2026-11-30', 5],
    ['2026-12-31', 6],
  ]
  // Neither day is the first of a month, so the step is one day; being 31 days apart, both become
  // fixed ticks at local midnight.
  const axisLabel = { customValues: [new Date(2026, 10, 30).getTime(), new Date(2026, 11, 31).getTime()] }
  expect(nameDays({ type: 'time' }, { series: { data: source } }, 'en')).toMatchObject({ axisLabel })
  const own = { type: 'time', axisLabel: { formatter: { month: '{MMM}' } } }
  expect(nameDays(own, { series: { data: source } }, 'en')).toMatchObject({
    axisLabel: { formatter: '{MMM} {d}\n{yyyy}' },
  })
  // More than 16 days must lie over 27 days apart to get ticks of their own, and 7 are too few.
  const weeks = Array.from({ length: 52 }, (_, week) => [new Date(2026, 0, 5 + 7 * week).getTime(), 5])
  expect(nameDays({ type: 'time' }, { series: { data: weeks } }, 'en')).not.toHaveProperty(
    'axisLabel.customValues',
  )
})

it.each([
  [['2023-01-01', '2024-01-01'], 365],
  [['2024-01-01', '2024-02-01'], 28],
  [['2024-01-01', '2024-01-02'], 1],
  [['2024-01-01', '2024-01-01 07:00:00'], 0],
  [['2024-12-31', '2024-12-31 07:00:00'], 0],
])('names no more between %j than such steps', (moments, days) => {
  const series = { data: moments.map((moment) => [moment, 5]) }
  expect(nameDays({ type: 'time' }, { series }, 'en')).toMatchObject({ minInterval: days * 86_400_000 })
})

it('names months and days in the language of the reader, from Sunday on', () => {
  const { monthAbbr, dayOfWeek } = timeNames('de')
  expect([monthAbbr[9], dayOfWeek[0]]).toEqual(['Okt', 'Sonntag'])
})

it.each([
  ['de', '{d}. {MMM}'],
  ['en-GB', '{d} {MMM}'],
  ['ja', '{M}月{d}日'],
])('names a day in %s as people there write it', (language, day) => {
  // 08:00 makes the step 0, which leads past the fixed ticks to the `day` form; at midnight, this
  // lone day would get a single string instead.
  const series = { data: [['2026-10-22 08:00', 5]] }
  expect(nameDays({ type: 'time' }, { series }, language)).toMatchObject({
    axisLabel: { formatter: { day } },
  })
})

// Parts of a second are told only where neighbours lie less than one apart: 1 ms in the first row,
// but 60,025 ms in the second.
it.each([
  [['2026-11-01T05:59:17.777Z', '2026-11-01T05:59:17.778Z'], '2026-11-01 05:59:17.777'],
  [['2026-11-01T05:59:17.777Z', '2026-11-01T06:00:17.802Z'], '2026-11-01 05:59:17'],
  // However long the row is.
  [['2026-01-01T00:15:00.000Z', '2026-01-01T00:30:00.000Z', '2026-12-31T00:00:00.000Z'], '2026-01-01 00:15'],
])('tells of the first of %j no more and no less than its time', (moments, told) => {
  const series = { data: moments.map((moment) => [moment, 13]) }
  const { axisPointer } = nameDays({ type: 'time' }, { series, useUTC: true }, 'en') as {
    axisPointer: { label: { formatter: (point: object) => string } }
  }
  expect(axisPointer.label.formatter({ value: Date.parse(moments[0]!) })).toBe(told)
})
