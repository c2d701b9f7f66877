import type { SessionEventBody } from '@lumet/shared/protocol/session-events'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message, MessageTextElement, StoredAttachment } from '@lumet/shared/sessions/message-types'
import { failRunningTools } from '@lumet/shared/sessions/tool-result-rules'
import type { QueuedMessageEntry } from '../managed-session'
import type { MessageChange } from './messages-from-agent-events'

export interface NewUserMessage {
  /** A queued message that is replayed keeps the id under which it waited. */
  id?: string
  content: string
  timestamp: number
  attachments?: StoredAttachment[]
  textElements?: MessageTextElement[]
  isQueued?: boolean
  isHidden?: boolean
}

interface TakenUp {
  status: 'accepted' | 'processing'
  timestamp: number
  optimisticMessageId?: string
}

export function buildUserMessage({ id, ...fields }: NewUserMessage): Message {
  return { id: id ?? generateMessageId(), role: 'user', ...fields }
}

export function addUserMessage(
  messages: Message[],
  message: Message,
  optimisticMessageId?: string,
): MessageChange {
  const status = message.isQueued ? 'queued' : 'accepted'
  return {
    messages: [...messages, message],
    events: [{ type: 'user_message', message, status, optimisticMessageId }],
  }
}

/**
 * The message waits no longer: the agent took it into the running turn, or it starts a turn of its own. It now stands
 * behind all that was said while it waited.
 */
export function takeUpQueuedMessage(
  messages: Message[],
  messageId: string,
  { status, timestamp, optimisticMessageId }: TakenUp,
): MessageChange {
  const waiting = messages.find((each) => each.id === messageId)
  if (!waiting) return { messages, events: [] }
  const message: Message = { ...waiting, isQueued: false, timestamp }
  return {
    messages: [...messages.filter((each) => each !== waiting), message],
    events: [{ type: 'user_message', message, status, optimisticMessageId }],
  }
}

/**
 * After a stop by the user. The texts of queued messages go back to where they were typed; `returned` are the messages
 * as they stay until then, waiting for nothing.
 */
export function interruptTurn(
  messages: Message[],
  queue: readonly Pick<QueuedMessageEntry, 'message' | 'messageId' | 'options'>[],
  { silent, timestamp }: { silent?: boolean; timestamp: number },
): MessageChange & { returned: Message[] } {
  const queuedIds = new Set(queue.map((entry) => entry.messageId))
  // Nobody typed the hidden ones.
  const texts = queue.filter((entry) => !entry.options?.hidden).map((entry) => entry.message)
  const kept = messages.filter((message) => !queuedIds.has(message.id))
  const notice: Message | undefined = silent
    ? undefined
    : { id: generateMessageId(), role: 'info', content: 'Response interrupted', timestamp }
  const event: SessionEventBody = { type: 'interrupted' }
  if (notice) event.message = notice
  if (texts.length > 0) event.queuedMessages = texts
  return {
    messages: [...failRunningTools(kept, 'Interrupted'), ...(notice ? [notice] : [])],
    events: [event],
    returned: messages
      .filter(({ id, isHidden }) => queuedIds.has(id) && !isHidden)
      .map((message) => ({ ...message, isQueued: false })),
  }
}

/** Raises when the message can't be edited. Gives the new text, trimmed. */
export function checkMessageEdit(messages: readonly Message[], messageId: string, content: string): string {
  const message = messages.find((each) => each.id === messageId)
  if (!message) throw new Error(`Message ${messageId} not found`)
  if (message.role !== 'user') throw new Error('Only user messages can be edited')
  if (messages.findLast((each) => each.role === 'user') !== message) {
    throw new Error('Only the latest sent message can be edited')
  }
  const text = content.trim()
  if (!text) throw new Error('Message content cannot be empty')
  return text
}

/** The turn runs again from the edited message, so all that followed it goes. */
export function editUserMessage(
  messages: Message[],
  messageId: string,
  content: string,
  timestamp: number,
): MessageChange {
  const text = checkMessageEdit(messages, messageId, content)
  const index = messages.findIndex((message) => message.id === messageId)
  // The marked spans of the old text would point anywhere in the new one.
  const { textElements: _textElements, ...rest } = messages[index] as Message
  const message: Message = { ...rest, content: text, timestamp }
  return {
    messages: [...messages.slice(0, index), message],
    events: [{ type: 'message_content_updated', message, truncateAfterMessageId: messageId }],
  }
}
