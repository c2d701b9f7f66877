/*
 * Checks when the build loop ends: after the first build, at the round limit, or with nothing
 * left.
 */
import { expect, test } from 'vitest'
import { planNextRound, type BuildLoop } from './build-loop'

test('the agent is asked again until no table is left, but not for ever', () => {
  expect(planNextRound({ phase: 'phase1', iteration: 0 }, 9)).toBe('done')
  let loop: BuildLoop = { phase: 'phase2', iteration: 0 }
  let next = planNextRound(loop, 9)
  // Nine tables stay missing, so iterations 1 to 5 are granted and the sixth question gets
  // `limit`.
  for (; typeof next === 'object'; next = planNextRound(loop, 9)) loop = next
  expect([next, loop]).toEqual(['limit', { phase: 'loop', iteration: 5 }])
  // A dropped table may leave more nodes than there are tables.
  expect(planNextRound(loop, -1)).toBe('done')
})
