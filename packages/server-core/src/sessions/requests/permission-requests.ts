import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import { loadSource } from '@lumet/shared/sources/source-folders'
import { nameUploadSite } from '../browser/browser-control'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { nameArguments } from '../turns/argument-names'
import { hasActiveAdminRememberApproval } from './admin-approvals'

/** Shows the user what the agent wants to do; see `permission-answers` for what comes back. */
export function askPermission(
  context: SessionContext,
  managed: ManagedSession,
  agent: Agent,
  request: PermissionRequest,
): void {
  const { log, pendingPermissions, privilegedBroker } = context
  const sessionId = managed.id
  const { requestId, command, directory, type } = request
  log.info(`Permission request for session ${sessionId}:`, command)
  const shown: PermissionRequest = {
    ...request,
    ...nameSourceCall(managed, request),
    ...nameUploadSite(context, managed, request),
    sessionId,
  }
  if (type === 'admin_approval' && command) {
    const { commandHash, approvalTtlSeconds } = privilegedBroker.createRequest({
      ...request,
      command,
      sessionId,
    })
    Object.assign(shown, { commandHash, approvalTtlSeconds })
    if (hasActiveAdminRememberApproval(context, sessionId, commandHash, directory)) {
      const result = privilegedBroker.resolveApproval(requestId, true, { expectedCommandHash: commandHash })
      if (result.ok) {
        const ids = { sessionId, requestId, commandHash }
        privilegedBroker.auditEvent('privileged_auto_approved_remember_window', ids)
        return agent.respondToPermission(requestId, true, false)
      }
      log.warn(`Remember-window auto-approval skipped for ${requestId}: ${result.reason}`)
    }
  }
  pendingPermissions.set(requestId, { sessionId, request: shown })
  pushEvents(context, managed, { type: 'permission_request', request: shown })
}

/** Whoever is asked knows the source's own names, and not those that models need. */
function nameSourceCall(
  managed: ManagedSession,
  { toolName, toolInput }: PermissionRequest,
): Partial<PermissionRequest> {
  // A server of the engine's settings may have the name of a source.
  const slug = managed.mcpPool?.getSourceSlug(toolName)
  const source = slug && loadSource(managed.workspace.rootPath, slug)
  if (!source) return {}
  return {
    sourceName: source.config.name,
    ...(toolInput && { toolInput: nameArguments(managed, toolName, toolInput) }),
  }
}
