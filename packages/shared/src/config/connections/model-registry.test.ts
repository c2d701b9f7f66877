/*
 * Checks the helpers that name models, pick a small one and choose a session's connection, with
 * literal input and no stored config.
 */
import { expect, test } from 'vitest'
import { isSessionConnectionUnavailable, resolveEffectiveConnectionSlug } from './connection-choice'
import { findSmallModel, getModelDisplayName } from './model-registry'

// Only the first id is in the registry, whose name has no space before the 3; the others are made
// readable from the id. 'models/' has nothing after the slash, so the whole id is used.
test.each([
  ['orvan3-coder', 'Orvan3 Coder'],
  ['orvan4-coder', 'Orvan 4 Coder'],
  ['orvan-max', 'Orvan max'],
  ['Orvan_Plus', 'Orvan Plus'],
  ['vendor/orvan-plus-latest', 'Orvan plus Latest'],
  ['alpha-4b-mini', 'Alpha 4b Mini'],
  ['big_model', 'Big Model'],
  ['models/', 'Models/'],
])('the model %s is shown as %s', (id, name) => {
  expect(getModelDisplayName(id)).toBe(name)
})

test('the small model is the first flash one, else the last', () => {
  const models = (...ids: string[]) => ({ models: ids.map((id) => ({ id })) })
  expect(findSmallModel(models('orvan-max', 'orvan-FLASH-2', 'orvan-flash'))).toBe('orvan-FLASH-2')
  expect(findSmallModel(models('a', 'b'))).toBe('b')
  expect(findSmallModel({})).toBeUndefined()
})

test('a session falls back from its own connection to the workspace, the default and the first', () => {
  const connections = [{ slug: 'x' }, { slug: 'y' }, { slug: 'z', isDefault: true }]
  expect(resolveEffectiveConnectionSlug('x', 'y', connections)).toBe('x')
  expect(resolveEffectiveConnectionSlug('gone', 'y', connections)).toBe('y')
  expect(resolveEffectiveConnectionSlug('gone', undefined, connections)).toBe('z')
  // The slice leaves out 'z', the only default, so the first one is taken.
  expect(resolveEffectiveConnectionSlug(undefined, undefined, connections.slice(0, 2))).toBe('x')
  expect(resolveEffectiveConnectionSlug('x', 'y', [])).toBeUndefined()

  expect(isSessionConnectionUnavailable('gone', connections)).toBe(true)
  // The engine's own connection is enough, though 'gone' isn't listed.
  expect(isSessionConnectionUnavailable('gone', [{ slug: 'orvan-code' }])).toBe(false)
})
