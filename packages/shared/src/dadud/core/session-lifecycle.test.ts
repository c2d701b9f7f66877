/*
 * Takes one manager through a stopped turn, its first content, completion, deactivation and reset,
 * so each step builds on the state that the last one left.
 */
import { expect, test, vi } from 'vitest'
import { SessionLifecycleManager } from './session-lifecycle'

test('a session that was stopped before its first answer is not resumed', () => {
  const onStateChange = vi.fn()
  const session = new SessionLifecycleManager({ sessionId: 's', onStateChange })
  session.recordMessageStart()
  // Each call returns the reason that it replaced: nothing at first, then "redirect".
  expect([session.setAbortReason('redirect'), session.setAbortReason('user_stop')]).toEqual([
    null,
    'redirect',
  ])
  expect([session.wasUserAbort(), session.shouldClearSessionOnAbort()]).toEqual([true, true])
  expect([session.consumeAbortReason(), session.getAbortReason()]).toEqual(['user_stop', null])

  session.recordContentReceived()
  session.recordContentReceived()
  // The second piece of content changes no flag, so it is not reported again.
  expect(onStateChange).toHaveBeenCalledTimes(1)
  expect(session.shouldClearSessionOnAbort()).toBe(false)
  session.recordMessageComplete()
  session.deactivate()
  expect(session.getState()).toMatchObject({ isActive: false, messageCount: 1 })
  session.reset()
  expect([session.isFirstMessage(), session.getState().isActive]).toEqual([true, true])
})
