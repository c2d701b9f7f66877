/*
 * Checks that describeSync still names each failed model when the reasons are long.
 */
import { expect, test } from 'vitest'
import { describeSync } from './use-yaml-files'

test('each model that could not be synced is named, since the next sync counts for all of them', () => {
  // 530 characters, beyond the 200 that describeSync keeps of each reason.
  const error = `also changed in the database. ${'Take over what you need. '.repeat(20)}`
  const synced = ['Sales', 'People', 'Stock'].map((view) => ({ view, action: 'error', error }))
  expect(describeSync({ synced }).error).toMatch(/^3 view\(s\) failed: Sales.*; People.*; Stock/)
})
