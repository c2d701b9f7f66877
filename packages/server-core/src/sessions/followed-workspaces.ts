import { loadStoredConfig } from '@lumet/shared/config/global-config'
import { isContentHeldBack } from '@lumet/shared/config/workspaces/brought-content'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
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
import { isDiskFull, tellLeftOut } from '@lumet/shared/utils/storage-problems'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { closeAgent } from './agents/close-agent'
import { setupConfigWatcher, stopConfigWatcher } from './config-reactions'
import { forgetLeftPlaces, partFromOriginal } from './copied-sessions'
import { moveDrafts } from './engine-sessions/engine-id-adoption'
import { closeExternalSessionDaduds } from './engine-sessions/engine-session-agents'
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
import { pushUnreadSummary, pushWorkspacesChanged } from './workspace-pushes'

/** Takes up what has changed in the list of workspaces since the last call: loads new ones, and leaves those removed. */
export function followWorkspaces(context: SessionContext): void {
  readMissedSessions(context)
  const missed = [...context.missedWorkspaces]
  for (const workspace of missed) {
    // The engine was asked in vain while the folder was away, and knows the names.
    if (loadSessionsFromDisk(context, workspace) > 0) context.engineMirror.syncedAt.delete(workspace.id)
  }
  keepChatsApart(context, missed)
  const { knownWorkspaces: before, log } = context
  // Lists ask each time, and the registry's full answer takes longer than its file.
  const stored = loadStoredConfig()?.workspaces
  const essence = ({ id, broughtContent }: Workspace): unknown[] => [id, broughtContent]
  if (!stored || isDeepStrictEqual(stored.map(essence), Array.from(before.values(), essence))) return
  const workspaces = getWorkspaces()
  const now = new Map(workspaces.map((workspace) => [workspace.id, workspace]))
  context.knownWorkspaces = now
  for (const workspace of before.values()) if (!now.has(workspace.id)) leaveWorkspace(context, workspace)
  const added = workspaces.filter(({ id }) => !before.has(id))
  const counts = added.map((workspace) => {
    // Its window may have had it watched before.
    stopConfigWatcher(context, workspace.rootPath)
    setupConfigWatcher(context, workspace.rootPath, workspace.id)
    // Git may have changed it while no server ran.
    if (isContentHeldBack(workspace.rootPath)) workspace.broughtContent ??= 'unasked'
    return loadSessionsFromDisk(context, workspace)
  })
  keepChatsApart(context, added)
  if (added.length > 0) {
    log.info(`Loaded ${counts.reduce((a, b) => a + b)} sessions from disk (metadata only)`)
  }
  pushWorkspacesChanged(context)
  pushUnreadSummary(context)
}

/** Nothing starts there by itself any more. An agent at work comes to its end: its folder may be added again. */
function leaveWorkspace(context: SessionContext, { id, rootPath }: Workspace): void {
  context.log.info(`Workspace ${id} was removed`)
  stopConfigWatcher(context, rootPath)
  closeExternalSessionDaduds(context, id)
  for (const managed of context.sessions.values()) {
    if (managed.workspace.id === id && !isBusy(managed)) void closeAgent(context, managed)
  }
  for (const missed of context.missedSessions) {
    if (missed.workspace.id === id) context.missedSessions.delete(missed)
  }
  for (const missed of context.missedWorkspaces) if (missed.id === id) context.missedWorkspaces.delete(missed)
}

/** One workspace that can't be read costs only its own sessions. */
function loadSessionsFromDisk(context: SessionContext, workspace: Workspace): number {
  const { rootPath } = workspace
  // Until everything is read: its drive may not be mounted yet.
  context.missedWorkspaces.add(workspace)
  try {
    if (!existsSync(join(rootPath, 'config.json')) && getExistingSessionIds(rootPath).size === 0) {
      if (!existsSync(rootPath)) tellLeftOut(rootPath, { isFolderAway: true })
      return 0
    }
    const defaultFolder = getDefaultFolder(workspace)
    const listed = listSessions(rootPath)
    forgetLeftPlaces(workspace, listed)
    const copied = new Map(listCopiedFolders(workspace, listed))
    const own = listed.filter(({ id }) => !copied.has(id))
    const hidden = own.filter((metadata) => {
      try {
        return !addListedSession(context, workspace, metadata, defaultFolder)
      } catch (error) {
        // Of a full disk the user hears, and that ends by itself.
        if (!isDiskFull(error)) tellLeftOut(getSessionsPath(rootPath))
        context.missedSessions.add({ workspace, id: metadata.id, sdkSessionId: metadata.sdkSessionId })
        return false
      }
    })
    // Those at work follow their folder once they are done.
    const isComplete = !hidden.some(({ id }) => {
      const other = context.sessions.get(id)
      return other && isLeft(context, other)
    })
    // Without a word, a folder that is reached by two paths looks as if it had lost them.
    if (isComplete && hidden.length > 0) tellLeftOut(getSessionsPath(rootPath), { isElsewhere: true })
    for (const [formerId, id] of copied) {
      if (!existsSync(getSessionPath(rootPath, id))) removeFormerFolders(rootPath, id, [formerId])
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

/**
 * A folder from elsewhere may name the engine session of another chat, which would then be shown there, go on there and take
 * its name.
 */
function keepChatsApart(context: SessionContext, workspaces: readonly Workspace[]): void {
  const brought = new Set(workspaces.flatMap(({ id, broughtContent }) => (broughtContent ? [id] : [])))
  if (brought.size === 0) return
  const sessions = [...context.sessions.values()]
  const isBrought = ({ workspace }: ManagedSession): boolean => brought.has(workspace.id)
  const taken = new Set(sessions.flatMap((each) => (isBrought(each) ? [] : (each.sdkSessionId ?? []))))
  for (const managed of sessions.filter(isBrought)) {
    const { id, sdkSessionId } = managed
    if (!sdkSessionId || !taken.has(sdkSessionId)) continue
    context.log.warn(`Session ${id} names the engine session of another one`)
    managed.sdkSessionId = undefined
    context.persist(managed)
  }
}

/** Whether the session's workspace was removed or its folder moved away, perhaps to come back in another place. */
function isLeft({ knownWorkspaces }: SessionContext, { workspace }: ManagedSession): boolean {
  return !(knownWorkspaces.has(workspace.id) && existsSync(workspace.rootPath))
}

/** A file may be locked or out of reach for a moment, or the disk full. */
function readMissedSessions(context: SessionContext): void {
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
