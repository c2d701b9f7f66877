import { expect, test } from 'vitest'
import { DEFAULT_ORVAN_MEMORY_SETTINGS, normalizeOrvanMemorySettings } from './engine-memory-settings'

test.each([
  [null, {}],
  ['text', {}],
  [[true], {}],
  [{ enableManagedAutoDream: true, autoSkillConfirm: 'false', other: 1 }, { enableManagedAutoDream: true }],
])('%j gives the defaults with %j', (value, changes) => {
  expect(normalizeOrvanMemorySettings(value)).toEqual({ ...DEFAULT_ORVAN_MEMORY_SETTINGS, ...changes })
})
