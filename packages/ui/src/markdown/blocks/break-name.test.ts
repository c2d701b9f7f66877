/*
 * Checks that a width of 60 takes five signs of 12 and that no emoji is split.
 */
import { expect, test } from 'vitest'
import { breakName } from './break-name'

test('a long name is broken between its signs and words', () => {
  expect(breakName('重庆快闪👨‍👩‍👧‍👦𠮷野家 VIP专场🔥', 60)).toBe('重庆快闪👨‍👩‍👧‍👦\n𠮷野家 \nVIP专场🔥')
})
