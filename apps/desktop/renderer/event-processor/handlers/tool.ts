/*
 * Keeps one message per tool call, found by its `toolUseId`, through start, result and later
 * background events. Start and result may come in either order: whichever is first creates the
 * message, and the other fills in its part. An event without that id cannot be matched and leaves
 * the session as it was.
 */
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import {
  applyBackgroundEvent,
  endsChildTools,
  finishChildTools,
  isErrorResult,
  isSavedOutput,
  type BackgroundEvent,
} from '@lumet/shared/sessions/tool-result-rules'
import { appendMessage, findToolMessage, updateMessageAt } from '../helpers'
import type { EventOf } from '../types'

/** A call may start twice, the second time with its input, or after its own result. */
export function handleToolStart(session: Session, event: EventOf<'tool_start'>): Session {
  const { toolUseId, toolName, timestamp } = event
  if (!toolUseId) return session
  const { toolInput, toolIntent, toolDisplayName, toolDisplayMeta, turnId, parentToolUseId } = event
  // Holds no status and no result, so a start that comes late does not set a finished call back to
  // 'executing'.
  const details = { toolInput, toolIntent, toolDisplayName, toolDisplayMeta, turnId, parentToolUseId }
  const index = findToolMessage(session.messages, toolUseId)
  if (index >= 0) return updateMessageAt(session, index, details)
  return appendMessage(session, {
    id: generateMessageId(),
    role: 'tool',
    content: '',
    timestamp: timestamp ?? Date.now(),
    toolUseId,
    toolName,
    toolStatus: 'executing',
    ...details,
  })
}

export function handleToolResult(session: Session, event: EventOf<'tool_result'>): Session {
  const { toolUseId, toolName, result, turnId, parentToolUseId, timestamp } = event
  if (!toolUseId) return session
  const hasFailed = isErrorResult(result, event.isError)
  // An error result whose output was saved counts as completed, with `response_too_large` as its
  // code: `hasFailed` is true, `isTooLong` is true, and so `isError` ends up false.
  const isTooLong = hasFailed && isSavedOutput(result)
  const isError = hasFailed && !isTooLong
  const outcome: Partial<Message> = {
    toolResult: result,
    toolStatus: isError ? 'error' : 'completed',
    isError,
    errorCode: isTooLong ? 'response_too_large' : undefined,
  }
  const index = findToolMessage(session.messages, toolUseId)
  const known = session.messages[index]
  // Without a start there is no message to update, so the result makes one itself, without the
  // input, which a later start can add.
  if (!known) {
    return appendMessage(session, {
      id: generateMessageId(),
      role: 'tool',
      content: '',
      timestamp: timestamp ?? Date.now(),
      toolUseId,
      toolName,
      turnId,
      parentToolUseId,
      ...outcome,
    })
  }
  // It runs on; its end is reported apart.
  if (known.toolStatus === 'backgrounded' || known.isBackground) outcome.toolStatus = 'backgrounded'
  const updated = updateMessageAt(session, index, outcome)
  // Asks by the name recorded in the message, not the event's. For such a tool, the calls made
  // under it are finished along with it.
  if (!endsChildTools(known.toolName)) return updated
  return { ...updated, messages: finishChildTools(updated.messages, toolUseId) }
}

/**
 * Hands back the same session object when no message changed, so callers can tell by identity that
 * nothing happened.
 */
export function handleBackgroundEvent(session: Session, event: BackgroundEvent): Session {
  const messages = applyBackgroundEvent(session.messages, event)
  return messages === session.messages ? session : { ...session, messages }
}
