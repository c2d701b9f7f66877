/*
 * Ends a turn in one of three ways: completion, error or interruption. Each path settles the tools
 * still running, then closes streaming messages, and puts the session at rest; what differs is how
 * the tools end and which message is added. Errors of both kinds meet in `endWithError`, and an
 * interruption may also return an effect.
 */
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { failRunningTools, finishTools } from '@lumet/shared/sessions/tool-result-rules'
import { endStreaming } from '../helpers'
import type { EventOf, ProcessResult } from '../types'

/**
 * Spread after the session, so that it wins over the old values; the undefined status clears the
 * one on display.
 */
const AT_REST = { isProcessing: false, currentStatus: undefined }

export function handleComplete(
  session: Session,
  { tokenUsage, hasUnread }: EventOf<'complete'>,
): ProcessResult {
  // Missing usage or unread state keeps what the session had, while an explicit false for
  // `hasUnread` is taken over.
  return {
    session: {
      ...session,
      ...AT_REST,
      messages: endStreaming(finishTools(session.messages)),
      tokenUsage: tokenUsage ?? session.tokenUsage,
      // The server knows whether the user was looking.
      hasUnread: hasUnread ?? session.hasUnread,
    },
    effects: [],
  }
}

export function handleError(session: Session, { error, timestamp }: EventOf<'error'>): ProcessResult {
  return endWithError(session, { content: error, timestamp })
}

export function handleTypedError(
  session: Session,
  { error, timestamp }: EventOf<'typed_error'>,
): ProcessResult {
  // The title goes before the text if there is one: 'Limit' and 'Try later' give 'Limit: Try
  // later'. It is also kept apart, with the code and the actions.
  return endWithError(session, {
    content: error.title ? `${error.title}: ${error.message}` : error.message,
    timestamp,
    errorCode: error.code,
    errorTitle: error.title,
    errorDetails: error.details,
    errorOriginal: error.originalError,
    errorCanRetry: error.canRetry,
    errorActions: error.actions?.map(({ key, label, action, url, sourceSlug }) => ({
      key,
      label,
      action,
      url,
      sourceSlug,
    })),
  })
}

/**
 * Callers may pass `timestamp` as undefined; the default still applies, because it is set while
 * destructuring.
 */
function endWithError(
  session: Session,
  { timestamp = Date.now(), ...details }: Partial<Message> & Pick<Message, 'content'>,
): ProcessResult {
  const message: Message = { id: generateMessageId(), role: 'error', timestamp, ...details }
  // The error message is added after the running tools were failed and the streaming ended, so it
  // stands last and is not touched by either.
  const messages = [...endStreaming(failRunningTools(session.messages, 'Error occurred')), message]
  return { session: { ...session, ...AT_REST, messages }, effects: [] }
}

/** The texts of messages that still waited go back to the composer. */
export function handleInterrupted(
  session: Session,
  { message, queuedMessages }: EventOf<'interrupted'>,
): ProcessResult {
  // Status messages go too, as what they announced has stopped.
  const kept = session.messages.filter(({ role, isQueued }) => role !== 'status' && !isQueued)
  const messages = endStreaming(failRunningTools(kept, 'Interrupted'))
  // The interruption's own message may be in the list already, and is then not added a second
  // time.
  const isNew = message && !messages.some(({ id }) => id === message.id)
  return {
    session: { ...session, ...AT_REST, messages: isNew ? [...messages, message] : messages },
    effects: queuedMessages?.length ? [{ type: 'restore_input', text: queuedMessages.join('\n\n') }] : [],
  }
}
