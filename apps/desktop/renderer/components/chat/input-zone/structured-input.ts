import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import type { CredentialResponse } from '@lumet/shared/protocol/session-requests'

/** A request that waits for the user, and so takes the composer's place. */
export type StructuredInputState =
  | { type: 'permission' | 'admin_approval' | 'ask_user_question'; data: PermissionRequest }
  | { type: 'credential'; data: CredentialRequest }

export interface PermissionResponse {
  type: 'permission'
  allowed: boolean
  alwaysAllow: boolean
}

export interface AdminApprovalResponse {
  type: 'admin_approval'
  approved: boolean
  rememberForMinutes?: number
}

export interface AskUserQuestionResponse {
  type: 'ask_user_question'
  /** By the place of the question, counted from 0. */
  answers?: Record<string, string>
  cancelled?: boolean
}

export type StructuredResponse =
  | PermissionResponse
  | AdminApprovalResponse
  | AskUserQuestionResponse
  | (CredentialResponse & { type: 'credential' })

/** A question of the agent's comes before a password that a source wants. */
export function toStructuredInput(
  permission: PermissionRequest | undefined,
  credential: CredentialRequest | undefined,
): StructuredInputState | undefined {
  if (!permission) return credential && { type: 'credential', data: credential }
  const { type } = permission
  const isPlain = type !== 'admin_approval' && type !== 'ask_user_question'
  return { type: isPlain ? 'permission' : type, data: permission }
}
