import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { readdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { isOrvanCanonicalManagedSession, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { getEngineFolder, withExternalSessionDadud } from './engine-session-agents'

/** Gives the engine's session the title too. Titles arrive in the order in which they were asked for. Never fails. */
export async function syncExternalBackendTitleIfSupported(
  context: SessionContext,
  managed: ManagedSession,
  title: string,
): Promise<void> {
  const wanted = title.trim()
  const isNeeded = (): boolean =>
    wanted !== '' && Boolean(managed.sdkSessionId) && wanted !== managed.externalBackendSyncedTitle
  if (!isNeeded()) return
  const sync = (managed.externalBackendTitleSyncChain ?? Promise.resolve()).then(async () => {
    const { sdkSessionId } = managed
    if (!isNeeded() || !(await renameExternalBackendSessionIfSupported(context, managed, wanted))) return
    if (managed.sdkSessionId !== sdkSessionId) return
    managed.externalBackendSyncedTitle = wanted
    managed.engineToldAt = performance.now()
    // From now on the engine keeps the name.
    if (isOrvanCanonicalManagedSession(managed)) context.persist(managed)
  })
  managed.externalBackendTitleSyncChain = sync
  await sync
}

/** True when the engine has taken the title. */
async function renameExternalBackendSessionIfSupported(
  context: SessionContext,
  managed: ManagedSession,
  title: string,
): Promise<boolean> {
  try {
    const rename = (agent: Agent, id: string): Promise<boolean> | undefined =>
      agent.renameBackendSession?.(id, title, { cwd: getEngineFolder(managed) })
    return (await withExternalSessionDadud(context, managed, rename)) ?? false
  } catch (error) {
    context.log.warn(`Failed to rename provider session ${managed.sdkSessionId}:`, error)
    return false
  }
}

/** All that the session ever had. */
const listEngineIds = ({ sdkSessionId, formerSdkSessionIds = [] }: ManagedSession): string[] => [
  ...formerSdkSessionIds,
  ...(sdkSessionId ? [sdkSessionId] : []),
]

/** For a session that is about to be deleted: the mirror of the engine's list doesn't bring it back meanwhile. */
export function hideEngineSessions({ engineMirror }: SessionContext, managed: ManagedSession): void {
  engineMirror.pendingDeletions.hide(listEngineIds(managed))
}

/** Until that is done, also by a later server, they stay hidden. Never fails. */
export async function deleteExternalBackendSessionIfSupported(
  context: SessionContext,
  managed: ManagedSession,
): Promise<void> {
  const ids = listEngineIds(managed)
  context.engineMirror.pendingDeletions.add(ids)
  if (cameWithFolder(managed) && (await isAnyDriveAway(context))) return
  for (const id of ids) {
    await deleteEngineSession(context, id, () =>
      withExternalSessionDadud(context, { ...managed, sdkSessionId: id }, (agent) =>
        agent.deleteBackendSession?.(id, { cwd: getEngineFolder(managed) }),
      ),
    )
  }
}

/** Its folder may be a copy of another workspace's, which has the same session. */
const cameWithFolder = ({ createdAt = 0, workspace }: ManagedSession): boolean =>
  createdAt < workspace.createdAt

/** What a workspace on it uses is known once it is back, or the workspace removed from the list. */
async function isAnyDriveAway({ missedWorkspaces }: SessionContext): Promise<boolean> {
  const folders = [...missedWorkspaces].map(({ rootPath }) => dirname(rootPath))
  return (await Promise.all(folders.map(isUnmounted))).includes(true)
}

/** Beside a folder that was only moved, there are others. */
async function isUnmounted(folder: string): Promise<boolean> {
  try {
    await untilAnswering(folder)
    return (await readdir(folder)).length === 0
  } catch {
    return true
  }
}

/** What the engine was to delete and could not, in this run of the server or an earlier one. Never fails. */
export async function repeatPendingDeletions(context: SessionContext, agent: Agent): Promise<void> {
  if (await isAnyDriveAway(context)) return
  for (const id of context.engineMirror.pendingDeletions.list()) {
    await deleteEngineSession(context, id, () => agent.deleteBackendSession?.(id))
  }
}

async function deleteEngineSession(
  { engineMirror, sessions, missedSessions, log }: SessionContext,
  id: string,
  ask: () => Promise<unknown> | undefined,
): Promise<void> {
  // One that was moved to another workspace lives on there, and one that was copied may still wait for space on the disk.
  const isUsed =
    [...sessions.values()].some(({ sdkSessionId }) => sdkSessionId === id) ||
    [...missedSessions].some((missed) => (missed.sdkSessionId ?? missed.id) === id)
  try {
    if (isUsed) return engineMirror.pendingDeletions.remove(id)
    await ask()
    engineMirror.pendingDeletions.noteDeleted(id)
  } catch (error) {
    log.warn(`Failed to delete provider session ${id}:`, error)
  }
}
