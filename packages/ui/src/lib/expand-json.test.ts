/*
 * Checks the unfolding of JSON that is held in strings.
 */
import { expect, test } from 'vitest'
import { expandJson } from './expand-json'

test('looks into strings that hold JSON, and leaves those that only seem to', () => {
  // `'3'` would parse, but only objects and arrays are unfolded.
  const value = { a: ' {"b": "[1, \\"{}\\"]"} ', c: '{not json}', d: ['[2]', '3', null] }
  expect(expandJson(value)).toEqual({ a: { b: [1, {}] }, c: '{not json}', d: [[2], '3', null] })
})
