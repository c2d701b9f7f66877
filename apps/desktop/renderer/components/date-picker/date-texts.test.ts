/*
 * Checks the date field texts in both directions, the picking of days, the first weekday by
 * language, and ranges reckoned by the server's clock.
 */
import { setServerClock } from '@lumet/ui/lib/server-clock'
import { expect, test } from 'vitest'
import { display, fromDate, getFirstWeekday, lastMinutes, toDate, withDays } from './date-texts'

test('texts are read and shown, whole or not', () => {
  expect(fromDate(toDate('2026-08-31T19:30'))).toBe('2026-08-31T19:30')
  expect(fromDate(toDate('2024-05'))).toBe('2024-05-01T00:00')
  expect(Math.abs(toDate('').getTime() - Date.now())).toBeLessThan(10_000)
  expect(display('2026-08-31T19:30')).toBe('08-31 19:30')
  expect(display('2024-05')).toBe('2024-05')
})

test('picked days keep the times, and never end before they start', () => {
  const value = { start: '2026-03-01T18:00', end: '2026-03-02T09:15' }
  // Months count from 0 here, so 3 is April.
  const day = new Date(2026, 3, 5)
  expect(withDays(value, day, new Date(2026, 3, 7))).toEqual({
    start: '2026-04-05T18:00',
    end: '2026-04-07T09:15',
  })
  // On one day 18:00 would come after 09:15, so the two ends change places.
  expect(withDays(value, day, day)).toEqual({ start: '2026-04-05T09:15', end: '2026-04-05T18:00' })
})

test('a week begins where its language has it', () => {
  expect(['en-US', 'ja', 'zh-CN', 'de', 'pl'].map(getFirstWeekday)).toEqual([0, 0, 1, 1, 1])
})

test("the last minutes are the server's, also where this machine's clock is a day ahead", () => {
  const day = 24 * 60 * 60_000
  setServerClock(-day)
  const { start, end } = lastMinutes(30)
  // Put back before the checks, so that a failing one leaves no shifted clock to later tests.
  setServerClock(0)
  expect(toDate(end).getTime() - toDate(start).getTime()).toBe(30 * 60_000)
  // The texts drop the seconds, which alone can make up nearly 60 of these 70 seconds.
  expect(Math.abs(toDate(end).getTime() - (Date.now() - day))).toBeLessThan(70_000)
})
