/*
 * Checks the selection functions by running them on small lists and comparing each resulting
 * state, written as a short text, with the expected one. The starting states are shared by all
 * rows, so the functions must not change what they are given.
 */
import { expect, test } from 'vitest'
import {
  clearMultiSelect,
  createInitialState,
  rangeSelect,
  removeFromSelection,
  selectAll,
  singleSelect,
  toggleSelect,
  type MultiSelectState,
} from './multi-select'

const ids = ['a', 'b', 'c', 'd', 'e']
/**
 * Writes the selected ids in order, the active item, then the anchor: `ac:c@c2` has a and c
 * selected, c active and the anchor c at index 2.
 */
const show = ({ selected, selectedIds, anchorId, anchorIndex }: MultiSelectState) =>
  `${[...selectedIds].join('')}:${selected}@${anchorId}${anchorIndex}`
/**
 * `map` also passes the index, which becomes the anchor's, so d is anchored at 3.
 */
const [a, b, c, d] = ids.map(singleSelect) as [
  MultiSelectState,
  MultiSelectState,
  MultiSelectState,
  MultiSelectState,
]
const all = selectAll(ids)

test.each([
  ['adds', toggleSelect(a, 'c', 2), 'ac:c@c2'],
  ['takes out another', toggleSelect(toggleSelect(a, 'b', 1), 'a', 0), 'b:b@a0'],
  [
    'takes out the active one',
    toggleSelect(toggleSelect(toggleSelect(a, 'b', 1), 'c', 2), 'c', 2),
    'ab:a@c2',
  ],
  ['ranges down', rangeSelect(b, 4, ids), 'bcde:e@b1'],
  ['ranges up', rangeSelect(d, 1, ids), 'bcd:b@d3'],
  ['shrinks a range', rangeSelect(rangeSelect(c, 4, ids), 3, ids), 'cd:d@c2'],
  ['stays within the list', rangeSelect(c, -5, ids), 'abc:a@c2'],
  ['ranges without an anchor', rangeSelect(createInitialState(), 9, ids), 'e:e@e4'],
  ['finds the anchor of a list in a new order', rangeSelect(b, 0, ['e', 'c', 'b']), 'ecb:e@b2'],
  ['ranges from an anchor that is gone', rangeSelect(b, 1, ['a', 'c']), 'c:c@b1'],
  ['selects all', all, 'abcde:a@a0'],
  ['clears', clearMultiSelect(rangeSelect(a, 2, ids)), 'c:c@c0'],
  ['removes others', removeFromSelection(all, ['b', 'd']), 'ace:a@a0'],
  ['removes the active one', removeFromSelection(all, ['a', 'b']), 'cde:c@c0'],
  ['removes the last one', removeFromSelection(a, ['a']), ':null@null0'],
])('%s', (_name, state, shown) => expect(show(state)).toBe(shown))

test('what changes nothing keeps the state', () => {
  // `toEqual` compares contents only; the two `toBe` checks below prove that the very same object
  // comes back.
  expect([toggleSelect(a, 'a', 0), rangeSelect(a, 1, []), removeFromSelection(a, ['x'])]).toEqual([a, a, a])
  expect(toggleSelect(a, 'a', 0)).toBe(a)
  expect(rangeSelect(a, 1, [])).toBe(a)
})
