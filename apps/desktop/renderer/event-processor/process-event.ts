import type { DadudEvent } from '@lumet/shared/protocol/session-events'
import { changeMessages } from '@lumet/shared/sessions/change-messages'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { handleInfo, handleStatus } from './handlers/notes'
import { handleAuthCompleted, handleAuthRequest } from './handlers/requests'
import { getChangedFields } from './handlers/session-fields'
import { handleTextComplete, handleTextDelta } from './handlers/text'
import { handleBackgroundEvent, handleToolResult, handleToolStart } from './handlers/tool'
import { handleComplete, handleError, handleInterrupted, handleTypedError } from './handlers/turn-end'
import { handleMessageContentUpdated, handleUserMessage } from './handlers/user-message'
import { appendMessage } from './helpers'
import type { Effect, ProcessResult } from './types'

/**
 * Folds one pushed event into the page's copy of its session. Pure but for the clock and new ids: it changes no record
 * that it is given, and shares what stays the same.
 */
export function processEvent(session: Session, event: DadudEvent): ProcessResult {
  const changed = (next: Session): ProcessResult => ({ session: next, effects: [] })
  const only = (effect: Effect): ProcessResult => ({ session, effects: [effect] })

  switch (event.type) {
    case 'text_delta':
      return changed(handleTextDelta(session, event))
    case 'text_complete':
      return changed(handleTextComplete(session, event))
    case 'tool_start':
      return changed(handleToolStart(session, event))
    case 'tool_result':
      return changed(handleToolResult(session, event))
    case 'task_backgrounded':
    case 'shell_backgrounded':
    case 'task_progress':
    case 'task_completed':
      return changed(handleBackgroundEvent(session, event))

    case 'complete':
      return handleComplete(session, event)
    case 'error':
      return handleError(session, event)
    case 'typed_error':
      return handleTypedError(session, event)
    case 'interrupted':
      return handleInterrupted(session, event)

    case 'user_message':
      return changed(handleUserMessage(session, event))
    case 'message_content_updated':
      return changed(handleMessageContentUpdated(session, event))
    case 'message_annotations_updated': {
      const { messageId, annotations } = event
      const isAnnotated = ({ id }: { id: string }) => id === messageId
      const messages = changeMessages(session.messages, isAnnotated, () => ({ annotations }))
      return changed({ ...session, messages })
    }

    case 'status':
      return changed(handleStatus(session, event))
    case 'info':
      return changed(handleInfo(session, event))
    case 'plan_submitted':
      return changed(appendMessage(session, event.message))
    case 'auth_request':
      return changed(handleAuthRequest(session, event))
    case 'auth_completed':
      return changed(handleAuthCompleted(session, event))

    case 'permission_request':
    case 'credential_request':
      return only({ type: event.type, request: event.request } as Effect)
    case 'permission_answered':
      return only({ type: event.type, requestId: event.requestId })
    case 'permission_mode_changed': {
      const { workspaceId: _workspaceId, ...effect } = event
      return only(effect)
    }
    case 'source_activated': {
      const { type: _type, workspaceId: _workspaceId, ...retry } = event
      return only({ type: 'auto_retry', ...retry })
    }
    case 'working_directory_error':
      return only({ type: 'toast_error', message: event.error })

    default: {
      const fields = getChangedFields(session, event)
      return changed(fields ? { ...session, ...fields } : session)
    }
  }
}
