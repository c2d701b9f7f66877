/*
 * Builds assistant messages from streamed pieces and closes them with the final text. Deltas grow
 * the streaming message of their turn, and the completing event then has to find that same
 * message, or it would appear twice.
 */
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { appendMessage, findStreamingMessage, updateMessageAt } from '../helpers'
import type { EventOf } from '../types'

export function handleTextDelta(session: Session, event: EventOf<'text_delta'>): Session {
  const { delta, turnId, intermediateKind } = event
  const index = findStreamingMessage(session.messages, turnId)
  // With no streaming message the index is -1, which reads as undefined, so the first piece starts
  // a message: 'Hel' creates it and 'lo' makes it 'Hello'.
  const message = session.messages[index]
  if (message) return updateMessageAt(session, index, { content: message.content + delta })
  return appendMessage(session, {
    id: generateMessageId(),
    role: 'assistant',
    content: delta,
    timestamp: Date.now(),
    isStreaming: true,
    isPending: true,
    ...(intermediateKind && { isIntermediate: true, intermediateKind }),
    turnId,
  })
}

/** The whole text replaces the pieces, and the message takes the id under which the server keeps it. */
export function handleTextComplete(session: Session, event: EventOf<'text_complete'>): Session {
  const { text, isIntermediate, intermediateKind, turnId, parentToolUseId, messageId } = event
  // The time is named only if the event has one, so that an updated message otherwise keeps its
  // own and a new one gets the present.
  const completed = {
    content: text,
    isStreaming: false,
    isPending: false,
    isIntermediate,
    intermediateKind,
    turnId,
    parentToolUseId,
    ...(event.timestamp && { timestamp: event.timestamp }),
  }
  // Giving the found message the server's id lets a repeated event find it by that id and update
  // it again.
  const index = findCompletedMessage(session.messages, event)
  const updated =
    index >= 0
      ? updateMessageAt(session, index, { ...completed, ...(messageId && { id: messageId }) })
      : appendMessage(session, {
          id: messageId ?? generateMessageId(),
          role: 'assistant',
          timestamp: Date.now(),
          ...completed,
        })
  // Interim texts do not count as the session's latest message, and an unchanged session is handed
  // back as the same object.
  return isIntermediate || updated === session ? updated : { ...updated, lastMessageAt: Date.now() }
}

/**
 * Tries the surest match first: the server's id, then the message still streaming, then the turn's
 * last answer. Without a turn id the last step is skipped, since it could hit a message of another
 * turn.
 */
function findCompletedMessage(messages: Message[], { messageId, turnId }: EventOf<'text_complete'>): number {
  const known = messageId ? messages.findLastIndex(({ id }) => id === messageId) : -1
  if (known >= 0) return known
  const streaming = findStreamingMessage(messages, turnId)
  if (streaming >= 0 || !turnId) return streaming
  // A stop ends the streaming before the text is complete. What was said on the way to the answer stays as it is.
  return messages.findLastIndex(
    (message) => message.role === 'assistant' && message.turnId === turnId && !message.isIntermediate,
  )
}
