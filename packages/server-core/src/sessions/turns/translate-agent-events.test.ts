/*
 * Checks the translation of agent events where it depends on limits or on the wording of a
 * message: cutting, refusals, aborts, sign-in failures and notices.
 */
import { expect, test } from 'vitest'
import {
  errorOfRefusedRequest,
  isAuthenticationError,
  isExpectedAbort,
  toInfoEvent,
  toToolResultEvent,
  toWaitingEvent,
} from './translate-agent-events'

test('a long result is cut', () => {
  // Repeats the module's own limit, which is not exported; both have to change together.
  const limit = 200_000
  const toResult = (length: number): string =>
    toToolResultEvent({ type: 'tool_result', toolUseId: 't', result: 'x'.repeat(length), isError: false })
      .result
  expect(toResult(limit)).toHaveLength(limit)
  // The note counts the whole text, 200,001 characters, and not the 200,000 that are kept.
  const note = `\n\n[Truncated for storage: ${(limit + 1).toLocaleString()} chars total]`
  expect(toResult(limit + 1)).toBe('x'.repeat(limit) + note)
})

test('a refused picture is told from other refused requests', () => {
  expect(errorOfRefusedRequest('messages.1: image exceeds 5 MB')).toMatchObject({ code: 'image_too_large' })
  expect(errorOfRefusedRequest('no')).toMatchObject({ code: 'invalid_request', details: ['no'] })
})

test('an abort is expected only after a stop, and sign-in failures are told from others', () => {
  expect([isExpectedAbort('Request aborted', true), isExpectedAbort('Request aborted', false)]).toEqual([
    true,
    false,
  ])
  // The last two are the halves of the second: neither the number nor the word is enough alone.
  const texts = ['Token is expired', 'HTTP 401 Unauthorized', 'HTTP 401', 'Unauthorized']
  expect(texts.map(isAuthenticationError)).toEqual([true, true, false, false])
})

test('the end of a compaction is told from other notices', () => {
  expect(toInfoEvent('Hello').statusType).toBeUndefined()
  expect(toInfoEvent('Compacted 3 messages').statusType).toBe('compaction_complete')
})

// The words are compared in English, so the test relies on that being the language of the
// translation setup here.
test('a server without windows has words for what a turn waits for, too', () => {
  expect(toWaitingEvent(['CRM', 'Wiki'])).toMatchObject({
    message: 'Waiting for CRM, Wiki…',
    text: { key: 'chat.waitsForServer', name: 'CRM, Wiki' },
  })
})
