/*
 * Removes a session in an order that matters: it is marked and taken out of the shared state
 * without a wait in between, then its agent is closed, and what is stored goes last.
 */
import { cleanupModeState } from '@lumet/shared/dadud/permission-mode-state'
import { deleteSession as deleteStoredSession } from '@lumet/shared/sessions/session-store'
import { closeAgent } from './agents/close-agent'
import { dropDelta } from './event-push'
import { removeFormerFolders } from './former-folders'
import type { ManagedSession } from './managed-session'
import type { SessionContext } from './session-context'

/** Ends all that runs for the session, and deletes it here and on the disk. */
export async function removeSession(context: SessionContext, managed: ManagedSession): Promise<void> {
  const { id, workspace } = managed
  // Comes first because persisting checks it: from here on `persistSession` queues nothing that
  // could bring the file back.
  managed.isDeleted = true
  // A different session that now has this id stays.
  if (context.sessions.get(id) === managed) context.sessions.delete(id)
  context.originClients.delete(id)
  managed.messageQueue = []
  context.unfinished.endTurn(managed)
  context.adminApprovals.delete(id)
  dropDelta(context, id)
  for (const [requestId, { sessionId }] of context.pendingPermissions) {
    if (sessionId === id) context.pendingPermissions.delete(requestId)
  }
  context.automationSystems.get(workspace.rootPath)?.removeSessionMetadata(id)
  cleanupModeState(id)
  await closeAgent(context, managed)
  await deleteStoredSession(workspace.rootPath, id)
  // `forgetFormerIds` drops the ids it returns, so they can be had only once.
  removeFormerFolders(workspace.rootPath, id, context.sessions.forgetFormerIds(id))
}
