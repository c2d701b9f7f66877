/*
 * Checks when `describeTurn` repeats something to the agent and when it stays silent. The tests
 * build a conversation message by message and look for a telling piece of the text, so the order
 * and timestamps of the messages decide the outcome.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { describeTurn } from './describe-turn'

const message: Message = { id: 'm', role: 'assistant', content: '', timestamp: 1 }

test('the agent is told once that its data source was changed, and again after a summary', () => {
  const managed = createTestContext().addSession('s')
  // Without an engine session every question counts as unheard, and the change would be told in
  // each later turn.
  managed.sdkSessionId = 'engine'
  managed.formerDataSources = [{ id: 'old', until: 5 }]
  // The source changed at 5. At 1 there is no earlier question. At 6 the last one heard is that of
  // 1, put to the old source, so the agent is told; at 7 it is that of 6, so it isn't. At 8 the
  // summary hides the question of 7, and the search goes back to that of 1.
  const isTold = [1, 6, 7, 8].map((timestamp) => {
    if (timestamp === 8) managed.messages.push({ ...message, statusType: 'compaction_complete' })
    managed.messages.push({ ...message, role: 'user', timestamp })
    const told = describeTurn(managed)
    managed.messages.push({ ...message, timestamp })
    return told.includes('data source was changed')
  })
  expect(isTold).toEqual([false, true, false, true])
})

test('after a summary, the agent is told once where its plan stands', () => {
  const managed = createTestContext().addSession('s')
  managed.sdkSessionId = 'engine'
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
  // A branch whose seed is still due has heard nothing, so the plan is named again.
  managed.branchFromMessageId = 'm'
  expect(isTold()).toBe(true)
})

test('only who writes from a phone is asked which of two folders is meant', () => {
  const managed = createTestContext().addSession('s')
  managed.formerFolders = [{ path: '/old', until: 5 }]
  managed.messages.push({ ...message, role: 'user' }, { ...message, role: 'user', timestamp: 6 })
  const told = ['telegram-1', 'window-1'].map((id) => {
    managed.turnMessageId = id
    const text = describeTurn(managed)
    return [text.includes('from "/old" to'), text.includes('ask before')]
  })
  expect(told).toEqual([
    [true, true],
    [true, false],
  ])
})

test('of a message from yesterday, the agent is told its day', () => {
  const managed = createTestContext().addSession('s')
  managed.timeZone = 'Asia/Tokyo'
  // Tokyo is nine hours ahead, so this is ten minutes before midnight there, still the same day.
  managed.writtenAt = Date.parse('2026-03-31T14:50Z')
  expect(describeTurn(managed)).toContain('since Tuesday, March 31, 2026 at 11:50 PM GMT+9')
})
