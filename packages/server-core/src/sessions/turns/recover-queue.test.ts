/*
 * Runs the recovery of a session's messages against a bare context and looks at the queue and the
 * message list that it leaves on the session. The stubs note each message as unfinished, and no
 * turn counts as told to an outside asker, so the step for killed turns returns early.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { expect, test, vi } from 'vitest'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { recoverQueue } from './recover-queue'

function recover(messages: Message[], canStore = true) {
  const unfinished = {
    isNoted: () => true,
    isCopied: () => false,
    canStore: () => canStore,
    listSaid: () => [],
  }
  const context = { unfinished, log: { info: vi.fn() }, operations: { processNextQueuedMessage: vi.fn() } }
  const managed = { messages, messageQueue: [] as unknown[] }
  recoverQueue(context as unknown as SessionContext, managed as unknown as ManagedSession)
  return managed
}

const message = (role: Message['role'], id: string, fields?: Partial<Message>): Message => {
  return { id, role, content: id, timestamp: Date.now(), ...fields }
}

// Without storage the age limit becomes Infinity, so no message is new enough to wait and the
// queue stays empty.
test.each([true, false])('what a killed server left begins only if that can be noted: %s', (canStore) => {
  expect(recover([message('user', 'asked')], canStore).messageQueue).toHaveLength(canStore ? 1 : 0)
})

// Both "waiting" and "not begun" are queued. "asked" lies before the answer, so it ends the run
// behind "waiting" and "interrupted" stays, while "interrupted too" directly follows a queued
// message and is dropped.
test('half an answer keeps the note of its end, by which it is stored, though messages waited before it', () => {
  const { messages } = recover([
    message('user', 'waiting', { isQueued: true }),
    message('user', 'asked'),
    message('assistant', 'half an answer'),
    message('info', 'interrupted'),
    message('user', 'not begun'),
    message('info', 'interrupted too'),
  ])
  expect(messages.map(({ id }) => id)).toEqual([
    'waiting',
    'asked',
    'half an answer',
    'interrupted',
    'not begun',
  ])
})
