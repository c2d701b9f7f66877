import { loadStoredConfig } from '@lumet/shared/config/global-config'
import { isContentHeldBack } from '@lumet/shared/config/workspaces/brought-content'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { isDeepStrictEqual } from 'node:util'
import { closeAgent } from './agents/close-agent'
import { setupConfigWatcher, stopConfigWatcher } from './config-reactions'
import { closeExternalSessionDaduds } from './engine-sessions/engine-session-agents'
import { loadSessionsFromDisk, readMissedSessions } from './load-sessions'
import { isBusy, type ManagedSession } from './managed-session'
import type { SessionContext } from './session-context'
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
