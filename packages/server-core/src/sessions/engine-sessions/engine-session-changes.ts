import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import { isEngineCanonical, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { getEngineFolder, withEngineSessionAgent } from './engine-session-agents'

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
    if (!isNeeded() || !(await renameEngineSession(context, managed, wanted))) return
    if (managed.sdkSessionId !== sdkSessionId) return
    managed.externalBackendSyncedTitle = wanted
    // From now on the engine keeps the name.
    if (isEngineCanonical(managed)) context.persist(managed)
  })
  managed.externalBackendTitleSyncChain = sync
  await sync
}

/** True when the engine has taken the title. */
async function renameEngineSession(
  context: SessionContext,
  managed: ManagedSession,
  title: string,
): Promise<boolean> {
  try {
    const rename = (agent: Agent, id: string): Promise<boolean> | undefined =>
      agent.renameBackendSession?.(id, title, { cwd: getEngineFolder(managed) })
    return (await withEngineSessionAgent(context, managed, rename)) ?? false
  } catch (error) {
    context.log.warn(`Failed to rename provider session ${managed.sdkSessionId}:`, error)
    return false
  }
}

/**
 * Deletes all engine sessions that the session ever had. Until that is done, the mirror of the engine's list doesn't
 * bring them back. Never fails.
 */
export async function deleteExternalBackendSessionIfSupported(
  context: SessionContext,
  managed: ManagedSession,
): Promise<void> {
  const { workspace, sdkSessionId, formerSdkSessionIds = [] } = managed
  const { pendingDeletes } = context.engineMirror
  const ids = [...formerSdkSessionIds, ...(sdkSessionId ? [sdkSessionId] : [])]
  const keys = ids.map((id) => engineDeleteKey(workspace.id, id))
  for (const key of keys) pendingDeletes.add(key)
  for (const id of ids) {
    try {
      await withEngineSessionAgent(context, { ...managed, sdkSessionId: id }, (agent) =>
        agent.deleteBackendSession?.(id, { cwd: getEngineFolder(managed) }),
      )
    } catch (error) {
      context.log.warn(`Failed to delete provider session ${id}:`, error)
    }
  }
  for (const key of keys) pendingDeletes.delete(key)
}

export function engineDeleteKey(workspaceId: string, engineSessionId: string): string {
  return `${workspaceId}:${engineSessionId}`
}
