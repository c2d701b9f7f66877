import { deleteSessionDrafts } from '@lumet/shared/config/drafts/session-drafts'
import { setTimeout as wait } from 'node:timers/promises'
import {
  deleteExternalBackendSessionIfSupported,
  hideEngineSessions,
} from './engine-sessions/engine-session-changes'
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
  void deleteExternalBackendSessionIfSupported(context, managed)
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
    pushUnreadSummary(context)
  }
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
