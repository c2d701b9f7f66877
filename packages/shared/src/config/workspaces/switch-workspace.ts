import type { PersistedSessionFields } from '../../sessions/session-types'
import { getOrCreateLatestSession } from '../../sessions/session-store'
import { loadStoredConfig, updateStoredConfig } from '../global-config'
import type { Workspace } from './workspace-types'

/** Makes a workspace the active one, with a session to show; null when it is not registered. */
export async function switchWorkspaceAtomic(
  workspaceId: string,
): Promise<{ workspace: Workspace; session: PersistedSessionFields } | null> {
  const rootPath = loadStoredConfig()?.workspaces.find(({ id }) => id === workspaceId)?.rootPath
  if (!rootPath) return null
  const session = await getOrCreateLatestSession(rootPath)
  let switched: Workspace | undefined
  // Read again, since the configuration may have changed meanwhile.
  updateStoredConfig((config) => {
    switched = config.workspaces.find(({ id }) => id === workspaceId)
    if (!switched) return false
    config.activeWorkspaceId = workspaceId
    switched.lastAccessedAt = Date.now()
  })
  return switched ? { workspace: switched, session } : null
}
