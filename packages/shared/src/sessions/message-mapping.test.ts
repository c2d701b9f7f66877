/*
 * Sends a message to its stored form and back: `role` travels as `type`, marks for the page are
 * lost, and false or empty values survive.
 */
import { expect, test } from 'vitest'
import { messageToStored, storedToMessage } from './message-mapping'
import type { Message, StoredMessage } from './message-types'

test('a message comes back as it was, but for what only a page needs', () => {
  const tool: Message = {
    id: 't',
    role: 'tool',
    content: '',
    timestamp: 1,
    isError: false,
    toolInput: { a: [1] },
    taskId: 'b',
  }
  const shown = { ...tool, isStreaming: true, isPending: true, badges: [] }
  expect(messageToStored(shown)).toMatchObject({ type: 'tool', isError: false })
  expect(storedToMessage(messageToStored(shown))).toEqual(tool)

  // Needs the cast because `timestamp` is missing; reading fills in the current time.
  const old = { id: 'o', type: 'user', content: '', badges: [] } as unknown as StoredMessage
  expect(storedToMessage(old)).toEqual({
    id: 'o',
    role: 'user',
    content: '',
    timestamp: expect.any(Number) as number,
  })
})
