/*
 * Resolves a mixed list of requests against the default tree, and checks both the accepted entries
 * and the reason for each refusal.
 */
import { expect, test } from 'vitest'
import { getDefaultLabelConfig } from './default-labels'
import { resolveSessionLabels } from './label-resolution'

test('labels are found by id or name, and refused with a reason', () => {
  const { labels } = getDefaultLabelConfig()
  const result = resolveSessionLabels(
    ['Bug', 'PRIORITY::2', 'bug::1', 'priority::high', 'nope', 'nope::1'],
    labels,
  )
  // `PRIORITY` matches no id, so it is found by name regardless of case, and the entry is written
  // with the label's own id.
  expect(result.resolved).toEqual(['bug', 'priority::2'])
  expect([...result.reasons]).toEqual([
    ['bug::1', 'label "bug" doesn\'t accept a value (no valueType configured)'],
    ['priority::high', 'label "priority" expects a number value, got "high"'],
    ['nope', 'unknown label'],
    ['nope::1', 'label "nope" is not configured'],
  ])
  expect(result.unknown).toEqual([...result.reasons.keys()])
  expect(result.available).toContain('automation')
})
