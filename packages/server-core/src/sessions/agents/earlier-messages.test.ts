/*
 * Checks what a new engine session is told of an earlier conversation, by running
 * `getMessagesBeforeTurn` and `getContextMessages` one after the other, as the branch code does.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { getContextMessages, getMessagesBeforeTurn } from './earlier-messages'

test('a branch is told by which calls an answer came about, where the figures are that it shows, and of plans', () => {
  const managed = createTestContext().addSession('s')
  const call = { role: 'tool', toolName: 'sql' }
  const said = [
    { role: 'user', content: 'Sum?' },
    { ...call, toolInput: { query: 'SELECT oops' }, isError: true },
    { ...call, toolInput: { query: 'SELECT 1' } },
    {
      role: 'assistant',
      content: 'One',
      shownFiles: [{ path: '/data/report.json', copy: '.shown/1/report.json' }],
    },
    { role: 'plan', content: '1. Sum of all' },
    { role: 'user', content: 'The plan is approved.' },
  ]
  // The position serves as id and timestamp, so the messages are in order of time.
  managed.messages = said.map(
    (message, timestamp) => ({ id: `${timestamp}`, timestamp, ...message }) as Message,
  )
  // Six messages become three: the last question is left out as the turn's own, the failed call is
  // dropped, and the successful one moves into `calls` of the answer after it.
  expect(getContextMessages(getMessagesBeforeTurn(managed))).toMatchObject([
    { type: 'user', content: 'Sum?' },
    {
      type: 'assistant',
      content: expect.stringMatching(
        /^\[\/data\/report\.json as .*: \/.*\/s\/\.shown\/1\/report\.json\]\nOne$/,
      ),
      calls: ['sql {"query":"SELECT 1"}'],
    },
    { type: 'assistant', content: '1. Sum of all' },
  ])
})
