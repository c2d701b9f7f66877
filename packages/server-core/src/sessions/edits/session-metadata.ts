import { truncateTitle } from '@lumet/shared/dadud/core/title-text'
import type { SessionEventBody } from '@lumet/shared/protocol/session-events'
import { validateSessionStatus } from '@lumet/shared/statuses/status-file'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { pushUnreadSummary } from '../workspace-pushes'

/** For so long, an edit of the session's file from outside waits, lest it put the old value back. */
const WRITE_GUARD_MS = 5000

export async function flagSession(context: SessionContext, sessionId: string): Promise<void> {
  await setFlag(context, sessionId, true)
}

export async function unflagSession(context: SessionContext, sessionId: string): Promise<void> {
  await setFlag(context, sessionId, false)
}

async function setFlag(context: SessionContext, sessionId: string, isFlagged: boolean): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  const undo = changeFields(managed, { isFlagged })
  await saveAndTell(context, managed, undo, { type: isFlagged ? 'session_flagged' : 'session_unflagged' })
  notifyWatcher(context, managed)
}

export async function archiveSession(context: SessionContext, sessionId: string): Promise<void> {
  await setArchived(context, sessionId, Date.now())
}

export async function unarchiveSession(context: SessionContext, sessionId: string): Promise<void> {
  await setArchived(context, sessionId, undefined)
}

async function setArchived(context: SessionContext, sessionId: string, archivedAt?: number): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  const isArchived = archivedAt !== undefined
  const undo = changeFields(managed, { isArchived, archivedAt })
  await saveAndTell(context, managed, undo, { type: isArchived ? 'session_archived' : 'session_unarchived' })
  pushUnreadSummary(context)
}

export async function setSessionStatus(
  context: SessionContext,
  sessionId: string,
  wanted: string,
  byAutomations?: string[],
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  // Another window may just have deleted it.
  const sessionStatus = validateSessionStatus(managed.workspace.rootPath, wanted)
  managed.changedByAutomations = byAutomations
  const undo = changeFields(managed, { sessionStatus, goneStatus: undefined })
  managed._metadataWriteGuardUntil = Date.now() + WRITE_GUARD_MS
  await saveAndTell(context, managed, undo, { type: 'session_status_changed', sessionStatus })
  notifyWatcher(context, managed)
}

export async function setSessionLabels(
  context: SessionContext,
  sessionId: string,
  labels: string[],
  byAutomations?: string[],
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  managed.changedByAutomations = byAutomations
  const undo = changeFields(managed, { labels })
  managed._metadataWriteGuardUntil = Date.now() + WRITE_GUARD_MS
  await saveAndTell(context, managed, undo, { type: 'labels_changed', labels })
  notifyWatcher(context, managed)
}

export async function renameSession(context: SessionContext, sessionId: string, name: string): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  const title = truncateTitle(name)
  // At once, or a title that the model is finding just now would take the place of the user's.
  const undo = changeFields(managed, { name: title })
  // Then the engine, or its next list of sessions would bring the old title back.
  await context.operations.syncExternalBackendTitleIfSupported(managed, title)
  await saveAndTell(context, managed, undo, { type: 'title_generated', title })
  notifyWatcher(context, managed)
}

/** Gives the undo, which leaves alone what was changed again since. */
export function changeFields(managed: ManagedSession, changes: Partial<ManagedSession>): () => void {
  const before = { ...managed }
  Object.assign(managed, changes)
  return () => {
    for (const name of Object.keys(changes) as 'id'[]) {
      if (managed[name] === changes[name]) managed[name] = before[name]
    }
  }
}

/** Whoever reads the session's file on the event finds the change there. Raises when it can't be stored. */
export async function saveAndTell(
  context: SessionContext,
  managed: ManagedSession,
  undo: () => void,
  event: SessionEventBody,
): Promise<void> {
  await context.operations.saveSession(managed, undo)
  pushEvents(context, managed, event)
}

/** Automations hear of a session's metadata from the watcher, which may not see the server's own writes. */
function notifyWatcher({ configWatchers }: SessionContext, { id, workspace }: ManagedSession): void {
  configWatchers.get(workspace.rootPath)?.notifyFileChange(`sessions/${id}/session.jsonl`)
}
