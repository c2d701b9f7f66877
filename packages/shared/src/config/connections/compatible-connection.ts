import type { LlmConnection } from '../config-types'
import { loadWorkspaceConfig } from '../workspaces/workspace-folder'
import { getLlmConnection, getLlmConnections } from './llm-connections'

/** The slug of a connection that can go on with a session of that provider: the workspace's own default if it can. */
export function findCompatibleLlmConnection(
  workspaceRootPath: string,
  providerType: LlmConnection['providerType'],
): string | null {
  const preferred = getLlmConnection(
    loadWorkspaceConfig(workspaceRootPath)?.defaults.defaultLlmConnection ?? '',
  )
  const candidates = [...(preferred ? [preferred] : []), ...getLlmConnections()]
  return candidates.find((connection) => connection.providerType === providerType)?.slug ?? null
}
