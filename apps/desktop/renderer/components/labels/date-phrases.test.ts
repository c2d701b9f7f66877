/*
 * Checks how phrases become stored days and how days are written as text. Relative phrases are
 * read against one fixed moment, so the results don't depend on when the tests run.
 */
import { expect, test } from 'vitest'
import { describeDay, fromStoredDay, readDatePhrase, toStoredDay, writeDay } from './date-phrases'

/**
 * Wednesday, January 28, 2026, at noon; months count from 0. This week's Monday is over, so 周一
 * means February 2.
 */
const now = new Date(2026, 0, 28, 12)

test.each([
  ['tomorrow', '2026-01-29'],
  ['next friday', '2026-02-06'],
  ['last friday', '2026-01-23'],
  ['January 30, 2026', '2026-01-30'],
  ['2026-03-05', '2026-03-05'],
  ['05.3.2026', '2026-03-05'],
  ['２０２６年3月5日', '2026-03-05'],
  ['明天', '2026-01-29'],
  ['星期天', '2026-02-01'],
  ['周一', '2026-02-02'],
  ['下周日', '2026-02-08'],
  ['下下周一', '2026-02-09'],
  ['上周五', '2026-01-23'],
  ['明年三月五日', '2027-03-05'],
  ['soon or so', undefined],
  ['月底', undefined],
  ['  ', undefined],
])('%j', (phrase, day) => {
  const date = readDatePhrase(phrase, now)
  expect(date && toStoredDay(date)).toBe(day)
})

test('a stored day is written so that it can be read again', () => {
  const date = fromStoredDay('2026-01-30')!
  expect([writeDay(date), describeDay(date)]).toEqual(['January 30, 2026', 'Fri, Jan 30, 2026'])
  expect(fromStoredDay('2026-01-30T14:30')).toBeUndefined()
})
