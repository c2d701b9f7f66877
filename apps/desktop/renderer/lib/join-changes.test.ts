/*
 * Checks that separate line changes merge, while adjacent or overlapping ones give `undefined`: B
 * ends at 2, where C starts.
 */
import { expect, test } from 'vitest'
import { joinChanges } from './join-changes'

const BASE = 'a\nb\nc\nd\ne'

test.each([
  ['A\nb\nc\nd\ne', 'a\nb\nc\nd\nE\nf', 'A\nb\nc\nd\nE\nf'],
  ['a\nd\ne', 'new\na\nb\nc\nd\ne', 'new\na\nd\ne'],
  // Beside and in the same line.
  ['a\nB\nc\nd\ne', 'a\nb\nC\nd\ne', undefined],
  ['a\nb\nc\nd\ne\nf', 'a\nb\nc\nd\ne\ng', undefined],
  ['a\nB\nc\nD\ne', 'a\nb\nC\nd\ne', undefined],
])('changes that stand apart become one text: %j, %j', (one, other, joined) => {
  expect(joinChanges(BASE, one, other)).toBe(joined)
  // Swapped arguments must give the same, since changes are sorted by their start.
  expect(joinChanges(BASE, other, one)).toBe(joined)
})
