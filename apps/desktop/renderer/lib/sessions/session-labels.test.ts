/*
 * Toggles one label twice over three sessions, one with a value, one without labels and one that
 * has it plain.
 */
import { expect, test } from 'vitest'
import { getCommonLabelIds, toggleLabel } from './session-labels'

test('a label goes onto all sessions that lack it, and off again with its values', () => {
  const sessions = [{ labels: ['priority::3', 'sales'] }, {}, { labels: ['priority'] }]
  const toggled = toggleLabel(sessions, 'priority')
  expect(toggled).toEqual([['priority::3', 'sales'], ['priority'], ['priority']])
  const labelled = toggled.map((labels) => ({ labels }))
  expect([...getCommonLabelIds(labelled)]).toEqual(['priority'])
  // All three have it now, so the same call removes it.
  expect(toggleLabel(labelled, 'priority')).toEqual([['sales'], [], []])
})
