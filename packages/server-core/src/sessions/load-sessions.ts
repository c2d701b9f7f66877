import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { requireSessionHeader } from '@lumet/shared/sessions/session-file'
import {
  getExistingSessionIds,
  getSessionFilePath,
  getSessionPath,
  getSessionsPath,
} from '@lumet/shared/sessions/session-folders'
import { listSessions, readSessionMetadata } from '@lumet/shared/sessions/session-store'
import type { SessionMetadata } from '@lumet/shared/sessions/session-types'
import { isAbsent } from '@lumet/shared/utils/regular-files'
import { isDiskFull, tellLeftOut } from '@lumet/shared/utils/storage-problems'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { closeAgent } from './agents/close-agent'
import { forgetLeftPlaces, partFromOriginal } from './copied-sessions'
import { moveDrafts } from './engine-sessions/engine-id-adoption'
import { listCopiedFolders, listFormerIds, removeFormerFolders } from './former-folders'
import {
  createManagedSession,
  getAutomationMetadata,
  isBusy,
  isOrvanCanonicalManagedSession,
  type ManagedSession,
} from './managed-session'
import { initPermissionMode } from './requests/permission-mode'
import type { SessionContext } from './session-context'
import { copyPersistedFields } from './session-persistence'

/** One workspace that can't be read costs only its own sessions. */
export function loadSessionsFromDisk(context: SessionContext, workspace: Workspace): number {
  const { rootPath } = workspace
  // Until everything is read: its drive may not be mounted yet.
  context.missedWorkspaces.add(workspace)
  try {
    if (!existsSync(join(rootPath, 'config.json')) && getExistingSessionIds(rootPath).size === 0) {
      if (!existsSync(rootPath)) tellLeftOut(rootPath, { isFolderAway: true })
      return 0
    }
    const listed = listSessions(rootPath)
    forgetLeftPlaces(workspace, listed)
    const copied = new Map(listCopiedFolders(workspace, listed))
    const own = listed.filter(({ id }) => !copied.has(id))
    const isComplete = addListedSessions(context, workspace, own)
    for (const [formerId, id] of copied) {
      if (isAbsent(getSessionPath(rootPath, id))) removeFormerFolders(rootPath, id, [formerId])
    }
    const formerIds = [...listFormerIds(rootPath), ...copied]
    for (const ids of formerIds) context.sessions.addFormerId(...ids)
    if (formerIds.length > 0) moveDrafts(context, formerIds)
    // The links are no sessions of their own, though the one that they lead to can't be read now.
    const read = new Set([...listed.map(({ id }) => id), ...formerIds.map(([formerId]) => formerId)])
    for (const id of getExistingSessionIds(rootPath)) {
      if (!read.has(id) && !context.sessions.get(id)) context.missedSessions.add({ workspace, id })
    }
    if (isComplete) context.missedWorkspaces.delete(workspace)
    return listed.length
  } catch (error) {
    context.log.error(`Failed to load the sessions of workspace ${workspace.id}:`, error)
    // Without a word, an empty list looks as if all chats were gone.
    tellLeftOut(getSessionsPath(rootPath))
    return 0
  }
}

/** False when some will come only later: those at work follow their folder once they are done. */
function addListedSessions(
  context: SessionContext,
  workspace: Workspace,
  listed: readonly SessionMetadata[],
): boolean {
  const folder = getSessionsPath(workspace.rootPath)
  const defaultFolder = getDefaultFolder(workspace)
  const hidden = listed.filter((metadata) => {
    try {
      return !addListedSession(context, workspace, metadata, defaultFolder)
    } catch (error) {
      // Of a full disk the user hears, and that ends by itself.
      if (!isDiskFull(error)) tellLeftOut(folder)
      context.missedSessions.add({ workspace, id: metadata.id, sdkSessionId: metadata.sdkSessionId })
      return false
    }
  })
  const isComplete = !hidden.some(({ id }) => {
    const other = context.sessions.get(id)
    return other && isLeft(context, other)
  })
  // Without a word, a folder that is reached by two paths looks as if it had lost them.
  if (isComplete && hidden.length > 0) tellLeftOut(folder, { isElsewhere: true })
  return isComplete
}

/** Whether the session's workspace was removed or its folder moved away, perhaps to come back in another place. */
function isLeft({ knownWorkspaces }: SessionContext, { workspace }: ManagedSession): boolean {
  return !(knownWorkspaces.has(workspace.id) && existsSync(workspace.rootPath))
}

/** A file may be locked or out of reach for a moment, or the disk full. */
export function readMissedSessions(context: SessionContext): void {
  for (const missed of context.missedSessions) {
    const { workspace, id } = missed
    const metadata = readSessionMetadata(workspace.rootPath, id)
    if (metadata) {
      try {
        addListedSession(context, workspace, metadata, getDefaultFolder(workspace))
      } catch {
        // Lists ask each time, and thousands may wait for space: one try is enough, with another session each time.
        context.missedSessions.delete(missed)
        context.missedSessions.add(missed)
        return
      }
      // Its name stands with the engine, and without one no list shows it.
      context.engineMirror.syncedAt.delete(workspace.id)
    }
    if (metadata || !existsSync(getSessionFilePath(workspace.rootPath, id))) {
      context.missedSessions.delete(missed)
    }
  }
}

/** Called once the engine has brought back what it knows: the other sessions with a damaged file are in no list. */
export function tellOfDamagedSessions(
  { missedSessions, sessions, log }: SessionContext,
  { id: workspaceId }: Workspace,
): void {
  for (const { workspace, id } of missedSessions) {
    if (workspace.id !== workspaceId || sessions.get(id)) continue
    const path = getSessionFilePath(workspace.rootPath, id)
    try {
      if (!requireSessionHeader(path) && existsSync(path)) tellLeftOut(path)
    } catch (error) {
      log.debug(`The file of session ${id} can't be read now:`, error)
    }
  }
}

function getDefaultFolder({ rootPath }: Workspace): string | undefined {
  return loadWorkspaceConfig(rootPath)?.defaults.workingDirectory
}

export function addListedSession(
  context: SessionContext,
  workspace: Workspace,
  listed: SessionMetadata,
  defaultFolder?: string,
): ManagedSession | undefined {
  const { sessions, log } = context
  const metadata = partFromOriginal(context, workspace, listed)
  if (!metadata) return undefined
  const { id } = metadata
  const other = sessions.get(id)
  if (other?.workspace.rootPath === workspace.rootPath) {
    // The folder was a workspace before, and this session may be at work.
    other.workspace = workspace
    return other
  }
  // Between two turns it is at work as long as a message waits.
  if (other && (isBusy(other) || other.messageQueue.length > 0 || !isLeft(context, other))) {
    log.warn(
      `Session ${id} of ${workspace.name} is hidden by the one of the same id in ${other.workspace.name}`,
    )
    return undefined
  }
  if (other) {
    // Nothing that is still to be written may bring its old folder back.
    other.isDeleted = true
    sessions.delete(other.id)
    void closeAgent(context, other)
    // Its folder may come back, too.
    const away = context.knownWorkspaces.get(other.workspace.id)
    if (away) context.missedWorkspaces.add(away)
  }
  const managed = createManagedSession(metadata, workspace, {
    workingDirectory: metadata.workingDirectory ?? defaultFolder,
    isFolderNew: metadata.workingDirectory !== undefined && isOrvanCanonicalManagedSession(metadata),
  })
  managed.writtenFields = copyPersistedFields(managed)
  initPermissionMode(context, managed)
  sessions.set(id, managed)
  const automations = context.automationSystems.get(workspace.rootPath)
  automations?.setInitialSessionMetadata(id, getAutomationMetadata(managed))
  return managed
}
