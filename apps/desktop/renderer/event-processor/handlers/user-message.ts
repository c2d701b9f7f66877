import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { appendMessage, updateMessageAt } from '../helpers'
import type { EventOf, ProcessResult } from '../types'

const SAME_TEXT_WITHIN_MS = 5000

/** The server's word on a message that this page, or another one, has sent. */
export function handleUserMessage(session: Session, event: EventOf<'user_message'>): ProcessResult {
  const { message, status, optimisticMessageId } = event
  const index = findSentMessage(session.messages, event)
  const sent = session.messages[index]
  const noted: Session = { ...session, lastMessageAt: Date.now(), lastMessageRole: 'user' }

  if (status !== 'queued') {
    return {
      session: { ...confirm(noted, index, message), isProcessing: true },
      effects: [{ type: 'queued_input_remove', messageId: message.id, optimisticMessageId }],
    }
  }
  // Late news of a message that was accepted meanwhile.
  if (sent?.isQueued === false) return { session: confirm(noted, index, message), effects: [] }
  const waiting = { ...message, isPending: false, isQueued: true }
  return {
    session: { ...noted, messages: session.messages.filter((each) => each !== sent) },
    effects: [{ type: 'queued_input_add', message: waiting, optimisticMessageId }],
  }
}

function findSentMessage(
  messages: Message[],
  { message, optimisticMessageId }: EventOf<'user_message'>,
): number {
  const findUserMessage = (test: (each: Message) => boolean) =>
    messages.findLastIndex((each) => each.role === 'user' && test(each))
  const byId = findUserMessage(({ id }) => id === message.id)
  if (byId >= 0) return byId
  const byPageId = optimisticMessageId ? findUserMessage(({ id }) => id === optimisticMessageId) : -1
  if (byPageId >= 0) return byPageId
  return findUserMessage(
    ({ isPending, content, timestamp }) =>
      isPending === true &&
      content === message.content &&
      Math.abs(timestamp - message.timestamp) < SAME_TEXT_WITHIN_MS,
  )
}

function confirm(session: Session, index: number, message: Message): Session {
  const confirmed = { ...message, isPending: false, isQueued: false }
  const sent = session.messages[index]
  if (!sent) return appendMessage(session, confirmed)
  // It comes to its turn now, behind what was said while it waited.
  if (sent.isQueued) {
    const others = session.messages.filter((each) => each !== sent)
    return { ...session, messages: [...others, { ...sent, ...confirmed }] }
  }
  return updateMessageAt(session, index, {
    ...confirmed,
    attachments: message.attachments ?? sent.attachments,
    textElements: message.textElements ?? sent.textElements,
  })
}

/** The turn runs again from the edited message. */
export function handleMessageContentUpdated(
  session: Session,
  { message, truncateAfterMessageId }: EventOf<'message_content_updated'>,
): Session {
  const last = truncateAfterMessageId
    ? session.messages.findIndex(({ id }) => id === truncateAfterMessageId)
    : -1
  const kept = last >= 0 ? session.messages.slice(0, last + 1) : session.messages
  return {
    ...session,
    messages: kept.map((old) =>
      old.id === message.id
        ? {
            ...message,
            isPending: message.isPending ?? old.isPending,
            isQueued: message.isQueued ?? old.isQueued,
          }
        : old,
    ),
    lastMessageAt: message.timestamp ?? Date.now(),
    lastMessageRole: 'user',
    isProcessing: true,
    currentStatus: undefined,
  }
}
