import { deleteSessionDrafts } from '@lumet/shared/config/drafts/session-drafts'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { getSessionFilePath } from '@lumet/shared/sessions/session-folders'
import { existsSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import {
  deleteExternalBackendSessionIfSupported,
  hideEngineSessions,
} from './engine-sessions/engine-session-changes'
import { followWorkspaces } from './followed-workspaces'
import type { ManagedSession } from './managed-session'
import type { SessionContext } from './session-context'
import { removeSession } from './session-removal'
import { setProcessing } from './turns/processing-state'
import { pushUnreadSummary } from './workspace-pushes'

const ABORT_GRACE_MS = 100

/** Everywhere: here, in the engine and at the viewer service. */
export async function deleteSession(context: SessionContext, sessionId: string): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return context.log.warn(`Cannot delete session: ${sessionId} not found`)
  // Nothing may start or write any more: neither a waiting message, nor one that comes now.
  managed.messageQueue = []
  managed.isDeleted = true
  context.sessions.delete(managed.id)
  hideEngineSessions(context, managed)
  const doubles = findDoubles(context, managed)
  // The engine keeps what another session uses.
  for (const { id } of doubles) context.sessions.delete(id)
  if (managed.isProcessing) {
    managed.dadud?.forceAbort('user_stop')
    await wait(ABORT_GRACE_MS)
    setProcessing(context, managed, false)
  }
  const copies = findCopies(context, managed)
  if (copies.length === 0) void deleteExternalBackendSessionIfSupported(context, managed)
  if (managed.sharedId) await context.deletedShares.revoke(managed.sharedId)
  context.browserPanes?.destroyForSession(managed.id)
  try {
    for (const each of [managed, ...doubles]) {
      await removeSession(context, each)
      forgetDraft(context, each)
    }
    context.log.info(`Deleted session ${managed.id}`)
  } finally {
    // Gone from the lists, even when its folder could not be removed.
    context.sendEvent({ type: 'session_deleted', sessionId: managed.id }, managed.workspace.id)
    if (copies.length > 0) {
      for (const workspace of copies) context.missedSessions.add({ workspace, id: managed.id })
      followWorkspaces(context)
      const { sdkSessionId, workspace } = managed
      if (sdkSessionId && context.sessions.has(managed.id)) {
        context.engineMirror.pendingDeletions.leaveToCopy(sdkSessionId, workspace.rootPath)
      }
      // Only now the engine's session is known to be in use, or not, as when the other folder is a link to this one.
      void deleteExternalBackendSessionIfSupported(context, managed)
    }
    pushUnreadSummary(context)
  }
}

/** Workspaces whose folder is a copy of this one's. The engine has what was said in their sessions only once. */
function findCopies({ knownWorkspaces }: SessionContext, { id, workspace }: ManagedSession): Workspace[] {
  return [...knownWorkspaces.values()].filter(
    ({ rootPath }) => rootPath !== workspace.rootPath && existsSync(getSessionFilePath(rootPath, id)),
  )
}

function forgetDraft({ log }: SessionContext, { id }: ManagedSession): void {
  try {
    deleteSessionDrafts(id)
  } catch (error) {
    log.warn(`The draft of the deleted session ${id} stays for now:`, error)
  }
}

/**
 * A backup that followed the links between session folders brings a session back twice. Lists show one of them, and the
 * other would take its place.
 */
function findDoubles(
  { sessions }: SessionContext,
  { sdkSessionId, workspace }: ManagedSession,
): ManagedSession[] {
  return [...sessions.values()].filter(
    (other) =>
      sdkSessionId !== undefined &&
      other.sdkSessionId === sdkSessionId &&
      other.workspace.id === workspace.id,
  )
}
