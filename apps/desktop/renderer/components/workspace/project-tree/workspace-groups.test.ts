/*
 * Checks grouping and reordering together, by feeding the order made from a drop back into the
 * grouping.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { expect, test } from 'vitest'
import { groupWorkspaces, orderAfterDrop } from './workspace-groups'

const workspace = (id: string, more: Partial<Workspace> = {}): Workspace => ({
  ...{ id, name: id, slug: id, rootPath: `/${id}`, createdAt: 0 },
  ...more,
})
/**
 * The chats are pinned too, which shows that their kind outweighs the flag.
 */
const STORED = [
  workspace('a'),
  workspace('b', { pinned: true }),
  workspace('c'),
  workspace('chats', { kind: 'conversation', pinned: true }),
  workspace('d', { pinned: true }),
]
/**
 * Relies on the groups' key order: pinned, unpinned, conversations.
 */
const idsOf = (order?: string[]) =>
  Object.values(groupWorkspaces(STORED, order)).map((group: Workspace[]) => group.map(({ id }) => id))

test('pinned projects come first and the chats without one last, also after a drop', () => {
  expect(idsOf()).toEqual([['b', 'd'], ['a', 'c'], ['chats']])
  const groups = groupWorkspaces(STORED)
  const order = orderAfterDrop(groups, 'unpinned', groups.unpinned.toReversed())
  expect(order).toEqual(['b', 'd', 'c', 'a'])
  // An id without a workspace is dropped, and the chats, absent from the order, are still listed.
  expect(idsOf([...order, 'gone'])).toEqual([['b', 'd'], ['c', 'a'], ['chats']])
})
