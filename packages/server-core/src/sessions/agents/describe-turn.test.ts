import type { Message } from '@lumet/shared/sessions/message-types'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { describeTurn } from './describe-turn'

test('after a summary, the agent is told once where its plan stands', () => {
  const managed = createTestContext().addSession('s')
  const say = (role: string, more = {}) =>
    managed.messages.push({ id: 'm', role, content: '', timestamp: 1, ...more } as Message)
  const isTold = () => describeTurn(managed).includes('/plan.md')
  say('user')
  say('plan', { planPath: '/plan.md' })
  say('user', { content: '/compact' })
  expect(isTold()).toBe(false)
  say('info', { statusType: 'compaction_complete' })
  // That it was summed up.
  say('assistant')
  say('user')
  expect(isTold()).toBe(true)
  say('assistant')
  say('user')
  expect(isTold()).toBe(false)
  managed.branchFromMessageId = 'm'
  expect(isTold()).toBe(true)
})
