/*
 * Checks the time and id texts at the values where their form changes.
 */
import { expect, test } from 'vitest'
import { formatElapsed, shortenId } from './task-texts'

test('a running time is told in its two largest units', () => {
  // `map` also hands over the index, which is harmless while `formatElapsed` takes a single
  // parameter.
  const texts = [0, 59, 60, 61, 3599, 3600, 3661, 7200].map(formatElapsed)
  expect(texts).toEqual(['0s', '59s', '1m', '1m 1s', '59m 59s', '1h', '1h 1m', '2h'])
  expect(['shell_abc123456', 'abcdefgh'].map(shortenId)).toEqual(['shell_ab...', 'abcdefgh'])
})
