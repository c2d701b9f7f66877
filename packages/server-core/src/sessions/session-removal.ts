import { existsSync, readdirSync, unlinkSync } from 'node:fs'
import { join } from 'node:path'
import { cleanupModeState } from '@lumet/shared/dadud/permission-mode-state'
import { getSessionsPath } from '@lumet/shared/sessions/session-folders'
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
  context.adminApprovals.delete(id)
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
  const { id, workspace } = managed
  await releaseSession(context, managed)
  await deleteStoredSession(workspace.rootPath, id)
  removeDeadLinks(getSessionsPath(workspace.rootPath))
}

/** A session that took another id has left a link in the place of its old folder. */
function removeDeadLinks(folder: string): void {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isSymbolicLink() && !existsSync(path)) unlinkSync(path)
  }
}
