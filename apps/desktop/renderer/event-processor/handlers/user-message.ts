import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { appendMessage, updateMessageAt } from '../helpers'
import type { EventOf } from '../types'

const SAME_TEXT_WITHIN_MS = 5000

/**
 * The server's word on a message that this page, or another one, has sent. One that waits behind a running turn is in
 * the list too, marked as queued: `useQueuedMessages` shows it, not the transcript.
 */
export function handleUserMessage(session: Session, event: EventOf<'user_message'>): Session {
  const { message, status } = event
  const index = findSentMessage(session.messages, event)
  const noted: Session = { ...session, lastMessageAt: Date.now(), lastMessageRole: 'user' }
  if (status !== 'queued') return { ...confirm(noted, index, message, false), isProcessing: true }
  // It may have been accepted before this late news of its waiting.
  return confirm(noted, index, message, session.messages[index]?.isQueued !== false)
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

function confirm(session: Session, index: number, message: Message, isQueued: boolean): Session {
  const confirmed = { ...message, isPending: false, isQueued }
  const sent = session.messages[index]
  if (!sent) return appendMessage(session, confirmed)
  const updated = {
    ...sent,
    ...confirmed,
    attachments: message.attachments ?? sent.attachments,
    textElements: message.textElements ?? sent.textElements,
  }
  if (!sent.isQueued || isQueued) return updateMessageAt(session, index, updated)
  // It comes to its turn now, behind what was said while it waited.
  return { ...session, messages: [...session.messages.filter((each) => each !== sent), updated] }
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
