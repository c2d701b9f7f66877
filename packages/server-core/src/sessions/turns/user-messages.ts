import { trimMessage } from '@lumet/core/trim-message'
import type { EventOf } from '@lumet/shared/protocol/session-events'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { QueuedMessageEntry, SentMessage } from '../managed-session'

/**
 * After a stop by the user: the messages that waited leave the conversation, and their texts go back to where they were
 * typed. Nobody typed the hidden ones.
 */
export function describeInterruption(
  messages: readonly Message[],
  queue: readonly (Pick<SentMessage, 'message' | 'options'> &
    Partial<Pick<QueuedMessageEntry, 'messageId'>>)[],
): EventOf<'interrupted'> {
  const queuedIds = new Set(queue.map((entry) => entry.messageId))
  const texts = queue.filter((entry) => !entry.options?.hidden).map((entry) => entry.message)
  const withdrawn = messages.filter(({ id }) => queuedIds.has(id))
  return {
    type: 'interrupted',
    withdrawn: withdrawn.map((message) => ({ ...message, isQueued: false })),
    ...(texts.length > 0 && { queuedMessages: texts }),
  }
}

/** Raises when the message can't be edited. Gives the new text, trimmed. */
export function checkMessageEdit(messages: readonly Message[], messageId: string, content: string): string {
  const message = messages.find((each) => each.id === messageId)
  if (!message) throw new Error(`Message ${messageId} not found`)
  if (message.role !== 'user') throw new Error('Only user messages can be edited')
  if (messages.findLast((each) => each.role === 'user' && !each.isQueued) !== message) {
    throw new Error('Only the latest sent message can be edited')
  }
  const text = trimMessage(content)
  if (!text && !message.attachments?.length) throw new Error('Message content cannot be empty')
  return text
}

/** The turn runs again from the edited message, so all that followed it goes. */
export function editUserMessage(
  messages: readonly Message[],
  messageId: string,
  { content, textElements: given }: Pick<Message, 'content' | 'textElements'>,
  timestamp: number,
): EventOf<'message_content_updated'> {
  const text = checkMessageEdit(messages, messageId, content)
  const { textElements, ...rest } = messages.find(({ id }) => id === messageId)!
  const message: Message = { ...rest, content: text, timestamp }
  // The marked spans of an old text would point anywhere in the new one.
  if (textElements && text === rest.content) message.textElements = textElements
  else if (given && text === content) message.textElements = given
  return { type: 'message_content_updated', message, truncateAfterMessageId: messageId }
}
