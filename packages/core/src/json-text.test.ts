/*
 * Checks the order of column names in texts whose strings hold quotes, brackets and colons, and
 * whose number-like names parsing would move forward.
 */
import { expect, test } from 'vitest'
import { readColumnOrder } from './json-text'

test.each([
  [
    '[{"city": "a\\"b: }", "2025": 1, "2026": {"x": [1]}, "1": "c"}, {"z": 1}]',
    ['city', '2025', '2026', '1'],
  ],
  ['{"rows": [ {"b\\\\": ":", "0": null} ], "note": ""}', ['b\\', '0']],
  ['[]', []],
  ['{"a": 1}', []],
])('the columns of %s keep their order', (json, names) => expect(readColumnOrder(json)).toEqual(names))
