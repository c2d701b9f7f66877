import {
  cleanupModeState,
  hydratePreviousPermissionMode,
  setPermissionMode,
} from '@lumet/shared/dadud/permission-mode-state'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { moveSessionDrafts } from '@lumet/shared/config/drafts/session-drafts'
import { sessionPersistenceQueue } from '@lumet/shared/sessions/persistence-queue'
import { ensureSessionDir, getSessionPath } from '@lumet/shared/sessions/session-folders'
import { existsSync, renameSync, rmSync } from 'node:fs'
import { renameSessionScopedToolCallbacks } from '@lumet/session-tools-core/session-tool-callbacks'
import {
  getAutomationMetadata,
  isBusy,
  isOrvanCanonicalManagedSession,
  type ManagedSession,
} from '../managed-session'
import type { SessionContext } from '../session-context'
import { linkFormerFolder } from '../former-folders'
import { replaceFolder } from '../session-folder-paths'
import { flushManagedSession, persistNow } from '../session-persistence'

/**
 * Gives a session the id of its engine session, so that both lists name it alike. All that is kept under the old id or
 * in the old folder moves along.
 */
export async function canonicalizeOrvanManagedSessionId(
  context: SessionContext,
  managed: ManagedSession,
): Promise<void> {
  const { id: oldId, sdkSessionId: newId, workspace } = managed
  if (!newId || newId === oldId || !isOrvanCanonicalManagedSession(managed)) return
  await flushManagedSession(managed)
  const [oldFolder, newFolder] = [oldId, newId].map((id) => getSessionPath(workspace.rootPath, id)) as [
    string,
    string,
  ]
  const isTaken = context.sessions.has(newId) || existsSync(newFolder)
  // A turn or a load that began during the wait goes on under the id that it knows, and so does a write, also one that
  // failed: it would go over the newer file.
  const isUnwritten =
    sessionPersistenceQueue.isWriting(workspace.rootPath, oldId) ||
    sessionPersistenceQueue.hasPending(workspace.rootPath, oldId)
  if (isTaken || isBusy(managed) || isUnwritten) return

  const link = `${oldFolder}.link`
  if (!makeLink(context, link, newId)) return
  if (existsSync(oldFolder)) renameSync(oldFolder, newFolder)
  else ensureSessionDir(workspace.rootPath, newId)
  renameSync(link, oldFolder)
  managed.id = newId
  managed.messages = replaceFolder(managed.messages, oldFolder, newFolder)
  moveState(context, managed, oldId)
  // Before any list names the new id: else an open chat would vanish for a moment.
  context.sendEvent({ type: 'session_id_changed', previousId: oldId, sessionId: newId }, workspace.id)
  await persistNow(context, managed)
  context.log.info(`Canonicalized Orvan session id ${oldId} -> ${newId}`)
}

/** Whoever asks by a former id was away when the session took its new one: all further events name that alone. */
export function pushNewId(
  { sessions, eventSink }: SessionContext,
  sessionId: string,
  clientId: string,
): void {
  const managed = sessions.get(sessionId)
  if (!managed || managed.id === sessionId) return
  const event: SessionEvent = {
    type: 'session_id_changed',
    previousId: sessionId,
    sessionId: managed.id,
    workspaceId: managed.workspace.id,
  }
  eventSink?.(SESSIONS.onSessionEvent, { to: 'client', clientId }, event)
}

/**
 * For the place of the old folder: the conversation names attached files by their old paths, and the agent may want to read
 * one again. On a drive that holds no links, the session therefore keeps its id.
 */
function makeLink({ log }: SessionContext, path: string, newId: string): boolean {
  try {
    rmSync(path, { force: true })
    linkFormerFolder(path, newId)
    return true
  } catch (error) {
    log.debug(`No link can be made at ${path}:`, error)
    return false
  }
}

function moveState(context: SessionContext, managed: ManagedSession, oldId: string): void {
  const { sessions, adminApprovals, originClients, viewedSessions, taskSessions, automationSystems } = context
  const { id, workspace, dadud, permissionMode, previousPermissionMode } = managed
  sessions.rename(oldId, managed)
  for (const view of viewedSessions.values()) if (view.sessionId === oldId) view.sessionId = id
  for (const [key, sessionId] of taskSessions) if (sessionId === oldId) taskSessions.set(key, id)
  context.unfinished.renameSession(oldId, managed)
  moveDrafts(context, [[oldId, id]])
  moveEntry(adminApprovals, oldId, id)
  moveEntry(originClients, oldId, id)
  if (permissionMode) setPermissionMode(id, permissionMode, { changedBy: 'restore' })
  if (previousPermissionMode) hydratePreviousPermissionMode(id, previousPermissionMode)
  cleanupModeState(oldId)
  dadud?.setOwnSessionId(id)
  context.browserPanes?.renameSession(oldId, id)
  renameSessionScopedToolCallbacks(oldId, id)
  const automations = automationSystems.get(workspace.rootPath)
  // A change of just now is still to be told.
  const told = automations?.getSessionMetadata(oldId) ?? getAutomationMetadata(managed)
  automations?.removeSessionMetadata(oldId)
  automations?.setInitialSessionMetadata(id, told)
}

/** Windows that are open do the same by themselves. */
export function moveDrafts({ log }: SessionContext, ids: [formerId: string, id: string][]): void {
  try {
    moveSessionDrafts(ids)
  } catch (error) {
    log.warn('Drafts stay under the former ids of their sessions for now:', error)
  }
}

function moveEntry<Value>(entries: Map<string, Value>, oldId: string, id: string): void {
  const value = entries.get(oldId)
  if (value !== undefined) entries.set(id, value)
  entries.delete(oldId)
}
