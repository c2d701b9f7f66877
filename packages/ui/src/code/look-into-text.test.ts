/*
 * Feeds `lookIntoText` a table of values: containers that parse are opened, the rest come back as
 * given.
 */
import { expect, test } from 'vitest'
import { lookIntoText } from './look-into-text'

test.each([
  [' {"b": "[1]"} ', { b: '[1]' }],
  ['[2]', [2]],
  ['{not json}', '{not json}'],
  ['3', '3'],
  [null, null],
])('looks into a text that holds JSON, and leaves one that only seems to: %j', (value, seen) => {
  expect(lookIntoText(value)).toEqual(seen)
})
