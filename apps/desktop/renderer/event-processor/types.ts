import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { CredentialRequest, DadudEvent } from '@lumet/shared/protocol/session-events'
import type { PermissionModeState } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'

/** What an event asks for besides a new session record. The root runs it. */
export type Effect =
  | { type: 'permission_request'; request: PermissionRequest }
  | { type: 'permission_answered'; requestId: string }
  | { type: 'credential_request'; request: CredentialRequest }
  | ({ type: 'permission_mode_changed'; sessionId: string } & PermissionModeState)
  | { type: 'auto_retry'; sessionId: string; originalMessage: string; sourceSlug: string }
  | { type: 'restore_input'; text: string }
  | { type: 'toast_error'; message: string }

/** The session is the given one itself when nothing about it changed. */
export interface ProcessResult {
  session: Session
  effects: Effect[]
}

export type EventOf<Type extends DadudEvent['type']> = Extract<DadudEvent, { type: Type }>
