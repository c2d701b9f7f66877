/*
 * Feeds incomplete, older and handwritten answers to the normalizer and checks that the gaps are
 * filled with empty values while given values are kept.
 */
import { expect, test } from 'vitest'
import { normalizeOrvanSettingsSnapshot } from './orvan-settings-snapshot'

const scope = { path: '', values: {}, mcpServers: [], hooks: [] }
const empty = {
  user: scope,
  workspace: scope,
  merged: { values: {}, mcpServers: [], hooks: [], extensions: [] },
  workspaceTrusted: false,
}

test('an answer that lacks everything still gives a complete snapshot', () => {
  expect(normalizeOrvanSettingsSnapshot(null)).toBeUndefined()
  expect(normalizeOrvanSettingsSnapshot({})).toEqual(empty)
  expect(normalizeOrvanSettingsSnapshot({ user: { hooks: 'none' }, merged: { values: null } })).toEqual(empty)
})

test('extensions and trust are found where older engines put them', () => {
  const extension = { id: 'a', name: 'a', commands: [], skills: [], mcpServers: ['m'], settings: [] }
  // The id is taken from the name, and `skills`, being no array, becomes an empty list.
  const old = { extensions: [{ name: 'a', mcpServers: ['m'], skills: {} }], isTrusted: true }
  expect(normalizeOrvanSettingsSnapshot(old)).toMatchObject({
    merged: { extensions: [extension] },
    workspaceTrusted: true,
  })
  // An empty list and false in the newer places still win over the older ones, since only null and
  // undefined fall through.
  expect(
    normalizeOrvanSettingsSnapshot({ ...old, merged: { extensions: [] }, workspaceTrusted: false }),
  ).toEqual(empty)
})

test('entries that were written by hand get the parts that they lack', () => {
  // The first hook entry has no hook at all; the second has a null command, which is dropped.
  const user = { mcpServers: [{ name: 'a' }], hooks: [{ event: 'Stop' }, { hook: { hooks: [null] } }] }
  expect(normalizeOrvanSettingsSnapshot({ user })!.user).toMatchObject({
    mcpServers: [{ name: 'a', server: { transport: 'stdio' } }],
    hooks: [{ event: 'Stop', hook: { hooks: [] } }, { hook: { hooks: [] } }],
  })
})
