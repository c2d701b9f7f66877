/*
 * Feeds the counter beats by hand; the four repeats of 2 make 5, 10, 15 and 20 ms, reported at
 * multiples of 10.
 */
import { expect, test } from 'vitest'
import { createStallCounter } from './stall-counter'

test('a stall is reported again and again while it lasts, and forgotten once it is over', () => {
  const counter = createStallCounter(5, 10)
  const looks = [1, 2, 2, 2, 2, 2, 3, 3, 3].map((beat) => counter.look(beat))
  const none = undefined
  expect(looks).toEqual([none, none, none, 10, none, 20, none, none, 10])
})
