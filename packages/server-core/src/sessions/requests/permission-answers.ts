import type { PermissionResponseOptions } from '@lumet/shared/protocol/session-requests'
import { pushEvents, pushToClient } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { PendingPermission, SessionContext } from '../session-context'
import { storeAdminRememberApproval } from './admin-approvals'

/** True when the answer went to the agent: the first one counts, as long as its turn runs. */
export function respondToPermission(
  context: SessionContext,
  sessionId: string,
  requestId: string,
  allowed: boolean,
  alwaysAllow: boolean,
  options?: PermissionResponseOptions,
): boolean {
  const { sessions, pendingPermissions, log } = context
  const managed = sessions.get(sessionId)
  const agent = managed?.dadud
  if (!agent) {
    log.warn('Cannot respond to permission - no agent for session', sessionId)
    return false
  }
  const pending = pendingPermissions.get(requestId)
  if (pending?.sessionId !== managed.id) {
    log.warn('Cannot respond to permission - the session has no such request:', requestId)
    return false
  }
  takeOffRequest(context, managed, requestId)
  if (
    pending.request.type === 'admin_approval' &&
    !resolveAdminApproval(context, pending, allowed, options)
  ) {
    // Or the turn would wait for ever.
    agent.respondToPermission(requestId, false, false)
    return false
  }
  log.info('Permission response for', requestId, { allowed, alwaysAllow })
  agent.respondToPermission(requestId, allowed, alwaysAllow, options)
  return true
}

/** It is on the screens of all windows. */
function takeOffRequest(context: SessionContext, managed: ManagedSession, requestId: string): void {
  context.pendingPermissions.delete(requestId)
  pushEvents(context, managed, { type: 'permission_answered', requestId })
}

function resolveAdminApproval(
  context: SessionContext,
  { sessionId, request }: PendingPermission,
  allowed: boolean,
  { rememberForMinutes }: PermissionResponseOptions = {},
): boolean {
  const { requestId, commandHash, directory } = request
  const result = context.privilegedBroker.resolveApproval(requestId, allowed, {
    expectedCommandHash: commandHash,
  })
  if (!result.ok) {
    context.log.warn('Admin approval rejected by broker for', requestId, result.reason)
    return false
  }
  if (allowed && commandHash && rememberForMinutes) {
    storeAdminRememberApproval(context, sessionId, commandHash, requestId, rememberForMinutes, directory)
  }
  return true
}

/** Says whether the session's agent waits for an answer of the user's. */
export function isAskingUser(
  { pendingPermissions }: Pick<SessionContext, 'pendingPermissions'>,
  id: string,
): boolean {
  return getPermissionRequests(pendingPermissions, id).length > 0
}

/** A page that loads a session in the middle of a turn has missed what the agent asked before. */
export function pushOpenPermissionRequests(
  context: SessionContext,
  sessionId: string,
  clientId: string,
): void {
  const managed = context.sessions.get(sessionId)
  if (!managed?.isProcessing) return
  for (const { request } of getPermissionRequests(context.pendingPermissions, managed.id)) {
    pushToClient(context, managed, clientId, { type: 'permission_request', request })
  }
}

/** At the end of a turn: what its agent asked can no longer be answered, also when the next turn begins at once. */
export function clearPendingPermissionRequests(context: SessionContext, managed: ManagedSession): void {
  for (const { request } of getPermissionRequests(context.pendingPermissions, managed.id)) {
    takeOffRequest(context, managed, request.requestId)
  }
}

export function getPermissionRequests(
  pendingPermissions: SessionContext['pendingPermissions'],
  sessionId: string,
): PendingPermission[] {
  return [...pendingPermissions.values()].filter((pending) => pending.sessionId === sessionId)
}
