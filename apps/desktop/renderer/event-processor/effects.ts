/*
 * Translates one session event into the things to be done outside the session record, such as
 * asking for a permission or refilling the composer. It reads nothing but the event and keeps no
 * state; an event that asks for nothing gives an empty list.
 */
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { CredentialRequest, DadudEvent } from '@lumet/shared/protocol/session-events'
import type { PermissionModeState } from '@lumet/shared/protocol/session-requests'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'

/** What an event asks for besides a new session record. */
export type Effect =
  | { type: 'permission_request'; request: PermissionRequest }
  | { type: 'permission_answered'; requestId: string }
  | { type: 'credential_request'; request: CredentialRequest }
  | ({ type: 'permission_mode_changed'; sessionId: string } & PermissionModeState)
  | { type: 'restore_input'; text: string; attachments: StoredAttachment[] }
  | { type: 'folder_refused'; reason: string }

export function getEffects(event: DadudEvent): Effect[] {
  switch (event.type) {
    case 'permission_request':
      return [{ type: event.type, request: event.request }]
    case 'credential_request':
      return [{ type: event.type, request: event.request }]
    case 'permission_answered':
      return [{ type: event.type, requestId: event.requestId }]
    case 'permission_mode_changed': {
      // Taken out because the effect has no such field; type, session id and the mode's state go
      // on as they are.
      const { workspaceId: _workspaceId, ...effect } = event
      return [effect]
    }
    case 'working_directory_error':
      return [{ type: 'folder_refused', reason: event.error }]
    case 'interrupted': {
      const { queuedMessages = [], withdrawn = [] } = event
      if (queuedMessages.length === 0) return []
      // Hidden messages give back no attachments.
      const attachments = withdrawn.flatMap((message) =>
        message.isHidden ? [] : (message.attachments ?? []),
      )
      // Empty texts are dropped before joining, so 'a', '' and 'b' become two paragraphs and leave
      // no gap between them.
      return [{ type: 'restore_input', text: queuedMessages.filter(Boolean).join('\n\n'), attachments }]
    }
    case 'draft_returned':
      return [{ type: 'restore_input', text: event.text, attachments: [] }]
    default:
      return []
  }
}
