/*
 * Filters a small label tree and a list of statuses, and checks both what is found and in which
 * order. `find` runs the menu's whole path, from tree to items to filter, and gives back readable
 * paths.
 */
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { expect, test } from 'vitest'
import { createLabelMenuItems, filterItems, filterSessionStatuses } from './label-menu-items'

const label = (name: string, ...children: LabelConfig[]): LabelConfig => ({
  id: name.toLowerCase(),
  name,
  children,
})
/**
 * Ids come from names, so the second High needs one of its own to stay apart from the first.
 */
const tree = [
  label('Priority', label('Zebra'), label('High')),
  label('Feature'),
  label('Super-high', { ...label('High'), id: 'high-2' }),
]
const find = (filter: string, excluded?: string) =>
  filterItems(createLabelMenuItems(tree, new Set([excluded ?? ''])), filter).map(
    ({ label: name, parentPath }) => parentPath + name,
  )

// "HIGH" already matches the parent in Super-high / High, which therefore ties with Super-high
// itself; the name then decides. "high/pri" fails because each segment is sought behind the
// previous match.
test.each([
  ['/ /', ['Feature', 'Priority / High', 'Super-high / High', 'Priority', 'Super-high', 'Priority / Zebra']],
  ['HIGH', ['Priority / High', 'Super-high / High', 'Super-high']],
  ['pri/high', ['Priority / High']],
  ['high/pri', []],
  ['(', []],
])('the filter %j finds labels by their path', (filter, found) => expect(find(filter)).toEqual(found))

test('a label that is applied is left out, its children are not', () => {
  // The children still carry "Priority / " in their parent path, by which "pri" finds them.
  expect(find('pri', 'priority')).toEqual(['Priority / High', 'Priority / Zebra'])
})

test('statuses are found by the text that is shown', () => {
  const statuses = [{ label: 'Todo' }, { label: 'Done' }]
  const text = ({ label: name }: { label: string }) => (name === 'Todo' ? 'Zu erledigen' : 'Erledigt')
  expect(filterSessionStatuses(statuses, '')).toBe(statuses)
  expect(filterSessionStatuses(statuses, 'do/zz')).toEqual([{ label: 'Done' }, { label: 'Todo' }])
  expect(filterSessionStatuses(statuses, 'erl', text)).toEqual([{ label: 'Done' }, { label: 'Todo' }])
})
