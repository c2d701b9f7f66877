/*
 * Checks which messages the session still has to store itself after the engine took them into a
 * running turn.
 */
import { expect, test } from 'vitest'
import { selectOwnMessages } from '../engine-sessions/own-messages'
import { createTestContext } from '../fixtures/test-context'
import { acknowledgeDrainedMessages, queueMessage } from './message-queue'

test('a message that the engine took along keeps its place in the session’s file until it is surely recorded', () => {
  const context = createTestContext()
  const managed = context.addSession('chat', { sdkSessionId: 'engine-session' })
  for (const messageId of ['given', 'recorded']) {
    queueMessage(context, managed, { messageId, message: messageId })
    // Set by hand, since an acknowledgement takes only entries with this flag off the queue.
    managed.messageQueue.at(-1)!.midTurnPending = true
  }
  acknowledgeDrainedMessages(context, managed, ['given'], false)
  acknowledgeDrainedMessages(context, managed, ['recorded'], true)
  expect(managed.messageQueue).toEqual([])
  // "recorded" is missing here because its certain acknowledgement put it into
  // `recordedMessageIds`.
  expect(selectOwnMessages(managed)).toMatchObject([{ id: 'given', isQueued: false }])
})
