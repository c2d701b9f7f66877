import { cleanupModeState } from '@lumet/shared/dadud/permission-mode-state'
import { deleteSession as deleteStoredSession } from '@lumet/shared/sessions/session-store'
import { dropDelta } from './event-push'
import type { ManagedSession } from './managed-session'
import type { SessionContext } from './session-context'

/** Ends all that runs for the session and takes it out of memory; its folder stays. Never raises. */
export async function releaseSession(context: SessionContext, managed: ManagedSession): Promise<void> {
  const { id, dadud, poolServer } = managed
  managed.isDeleted = true
  managed.dadud = null
  managed.poolServer = undefined
  if (context.sessions.get(id) === managed) context.sessions.delete(id)
  context.originClients.delete(id)
  dropDelta(context, id)
  for (const [requestId, { sessionId }] of context.pendingPermissions) {
    if (sessionId === id) context.pendingPermissions.delete(requestId)
  }
  context.automationSystems.get(managed.workspace.rootPath)?.removeSessionMetadata(id)
  cleanupModeState(id)
  try {
    dadud?.dispose()
    await poolServer?.stop()
  } catch (error) {
    context.log.warn(`Failed to release the agent of session ${id}:`, error)
  }
}

/** The session with its folder. */
export async function removeSession(context: SessionContext, managed: ManagedSession): Promise<void> {
  await releaseSession(context, managed)
  await deleteStoredSession(managed.workspace.rootPath, managed.id)
}
