import type { EventOf, SessionEventBody } from '../protocol/session-events'
import { changeMessages } from './change-messages'
import { generateMessageId } from './message-ids'
import type { Message } from './message-types'
import {
  applyBackgroundEvent,
  failRunningTools,
  finishTools,
  foldToolResult,
  foldToolStart,
} from './tool-messages'

/**
 * A session's messages after an event. The server and every page build their list with it, so that nothing changes when
 * a page reads the session again. Gives the list itself when the event changes none of it.
 */
export function foldEvent(messages: Message[], event: SessionEventBody): Message[] {
  switch (event.type) {
    case 'user_message':
      return foldUserMessage(messages, event)
    case 'message_content_updated':
      return foldEditedMessage(messages, event)
    case 'message_annotations_updated': {
      const { messageId, annotations } = event
      return changeMessages(
        messages,
        ({ id }) => id === messageId,
        () => ({ annotations }),
      )
    }

    case 'shown_files_kept': {
      const { messageId, shownFiles } = event
      return changeMessages(
        messages,
        ({ id }) => id === messageId,
        () => ({ shownFiles }),
      )
    }

    case 'text_complete':
      return foldText(messages, event)
    case 'tool_start':
      return foldToolStart(messages, event)
    case 'tool_result':
      return foldToolResult(messages, event)
    case 'task_backgrounded':
    case 'shell_backgrounded':
    case 'task_progress':
    case 'task_completed':
      return applyBackgroundEvent(messages, event)

    case 'plan_submitted':
      return foldPlan(messages, event)
    case 'auth_request':
      return appendMessage(messages, event.message)
    case 'auth_completed':
      return foldAuthResult(messages, event)

    case 'complete':
      return event.wasCutShort ? failRunningTools(messages, 'Interrupted') : finishTools(messages)
    case 'error':
    case 'typed_error':
      return appendMessage(failRunningTools(messages, 'Error occurred'), buildErrorMessage(event))
    case 'interrupted': {
      const withdrawn = new Set(event.withdrawn?.map(({ id }) => id))
      const kept = withdrawn.size > 0 ? messages.filter(({ id }) => !withdrawn.has(id)) : messages
      const ended = failRunningTools(kept, 'Interrupted')
      return event.message ? appendMessage(ended, event.message) : ended
    }
    case 'info':
      return isLastingNote(event) ? appendMessage(messages, buildNote(event)) : messages

    default:
      return messages
  }
}

/** A message that arrives twice is added once. */
function appendMessage(messages: Message[], message: Message): Message[] {
  return messages.some(({ id }) => id === message.id) ? messages : [...messages, message]
}

function foldText(messages: Message[], event: EventOf<'text_complete'>): Message[] {
  const { text, isIntermediate, intermediateKind, turnId, parentToolUseId, messageId, timestamp } = event
  const fields = { content: text, timestamp, isIntermediate, intermediateKind, turnId, parentToolUseId }
  const isKnown = ({ id }: Message): boolean => id === messageId
  return messages.some(isKnown)
    ? changeMessages(messages, isKnown, () => fields)
    : [...messages, { id: messageId, role: 'assistant', ...fields }]
}

function foldUserMessage(messages: Message[], { message, status }: EventOf<'user_message'>): Message[] {
  const known = messages.find(({ id }) => id === message.id)
  // It may have been accepted before this late news of its waiting.
  const isQueued = status === 'queued' && known?.isQueued !== false
  if (!known) return [...messages, { ...message, isQueued }]
  const updated: Message = {
    ...known,
    ...message,
    isQueued,
    attachments: message.attachments ?? known.attachments,
    textElements: message.textElements ?? known.textElements,
  }
  if (!known.isQueued || isQueued) return messages.map((each) => (each === known ? updated : each))
  // It comes to its turn now, behind what was said while it waited.
  return [...messages.filter((each) => each !== known), updated]
}

/** The turn runs again from the edited message. */
function foldEditedMessage(
  messages: Message[],
  { message, truncateAfterMessageId }: EventOf<'message_content_updated'>,
): Message[] {
  const last = messages.findIndex(({ id }) => id === truncateAfterMessageId)
  const kept = last >= 0 ? messages.slice(0, last + 1) : messages
  return kept.map((old) => (old.id === message.id ? message : old))
}

const PLAN_SUBMITTED = 'Plan submitted for review'

/** The turn is handed to the user now, so the call that submitted the plan would never get its result. */
function foldPlan(messages: Message[], { message }: EventOf<'plan_submitted'>): Message[] {
  const call = messages.find(
    ({ toolName, toolStatus }) => toolName?.includes('SubmitPlan') && toolStatus === 'executing',
  )
  const submitted = changeMessages(
    messages,
    (each) => each === call,
    () => ({ toolStatus: 'completed', content: PLAN_SUBMITTED, toolResult: PLAN_SUBMITTED }),
  )
  return appendMessage(submitted, message)
}

function foldAuthResult(messages: Message[], event: EventOf<'auth_completed'>): Message[] {
  const { requestId, success, cancelled, error, email, workspace } = event
  return changeMessages(
    messages,
    ({ authRequestId, authStatus }) => authRequestId === requestId && authStatus === 'pending',
    () => ({
      authStatus: success ? 'completed' : cancelled ? 'cancelled' : 'failed',
      authError: error,
      authEmail: email,
      authWorkspace: workspace,
    }),
  )
}

function buildErrorMessage(event: EventOf<'error' | 'typed_error'>): Message {
  const { messageId = generateMessageId(), timestamp = Date.now() } = event
  const message = { id: messageId, role: 'error', timestamp } as const
  if (event.type === 'error') return { ...message, content: event.error }
  const { code, title, message: text, actions, canRetry, details, originalError } = event.error
  return {
    ...message,
    content: [title, text].filter(Boolean).join(': ') || 'An error occurred',
    errorCode: code,
    errorTitle: title,
    errorDetails: details,
    errorOriginal: originalError,
    errorCanRetry: canRetry,
    errorActions: actions,
  }
}

/**
 * What a compaction left out, or what the answers come from now, is to be seen by whoever reads the conversation later.
 * The other notes are for the pages that are open.
 */
export function isLastingNote({ statusType, level }: EventOf<'info'>): boolean {
  return statusType === 'compaction_complete' || level === 'warning'
}

export function buildNote(event: EventOf<'info'>): Message {
  const { message, statusType, level, messageId = generateMessageId(), timestamp = Date.now() } = event
  return { id: messageId, role: 'info', content: message, timestamp, statusType, infoLevel: level }
}
