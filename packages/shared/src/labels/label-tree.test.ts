/*
 * Searches, flattens and sorts label trees, and checks display names and the form of ids. Most
 * tests share the default tree, so none may change it; the search test builds a small one in which
 * an id occurs twice.
 */
import { expect, test } from 'vitest'
import { getDefaultLabelConfig } from './default-labels'
import {
  findLabelById,
  flattenLabelsWithParentPath,
  getDescendantIds,
  getLabelDisplayName,
  isValidLabelIdFormat,
  sortLabelsForDisplay,
} from './label-tree'
import type { LabelConfig } from './label-types'

const { labels } = getDefaultLabelConfig()

test('the tree is searched a subtree at a time', () => {
  const tree: LabelConfig[] = [
    { id: 'a', name: 'A', children: [{ id: 'b', name: 'inner', children: [{ id: 'c', name: 'C' }] }] },
    { id: 'b', name: 'outer' },
  ]
  // With the id `b` used twice, the nested label wins, because the subtree of `a` is searched
  // before its next sibling.
  expect(findLabelById(tree, 'b')?.name).toBe('inner')
  expect(flattenLabelsWithParentPath(tree).map(({ label, parentPath }) => parentPath + label.name)).toEqual([
    'A',
    'A / inner',
    'A / inner / C',
    'outer',
  ])
  expect(getDescendantIds(labels, 'development')).toEqual(['code', 'bug', 'automation'])
  expect(getDescendantIds(labels, 'nope')).toEqual([])
})

test('menus show every level by name, and the stored tree stays as it is', () => {
  // A deep copy, since a sort in place would change a plain reference along with the tree and go
  // unnoticed.
  const before = structuredClone(labels)
  const sorted = sortLabelsForDisplay(labels)
  expect(sorted.map((label) => label.name)).toEqual(['Content', 'Development', 'Priority', 'Project'])
  expect(sorted[1]!.children!.map((label) => label.name)).toEqual(['Automation', 'Bug', 'Code'])
  expect(labels).toEqual(before)
})

test('a label that is gone is named after its id', () => {
  expect(getLabelDisplayName(labels, 'bug')).toBe('Bug')
  // With no label to look up, the name is built from the id: hyphens become spaces and words get
  // capitals.
  expect(getLabelDisplayName([], 'due-date')).toBe('Due Date')
})

test('label ids', () => {
  expect(['a', '7', 'bug-2', 'a--b'].filter(isValidLabelIdFormat)).toHaveLength(4)
  expect(['', '-a', 'a-', 'A', 'a_b', 'a b', 'a\n'].filter(isValidLabelIdFormat)).toEqual([])
})
