import { getCredentialManager } from '../../credentials/credential-manager'
import { ORVAN_CODE_CONNECTION_SLUG } from './connection-choice'
import type { StoredConfig } from '../config-types'
import { loadStoredConfig, updateStoredConfig } from '../global-config'
import { createOrvanCodeConnection } from './llm-connections'
import { loadWorkspaceConfig, updateWorkspaceDefaults } from '../workspaces/workspace-folder'

// What the file held before it knew more than one connection.
const LEGACY_KEYS = ['authType', 'customModel', 'model', 'modelDefaults', 'providerType', 'customEndpoint']

export function deleteLlmConnection(slug: string): boolean {
  const deleted = updateStoredConfig((config) => {
    const connections = config.llmConnections ?? []
    config.llmConnections = connections.filter((connection) => connection.slug !== slug)
    if (config.llmConnections.length === connections.length) return false
    if (config.defaultLlmConnection === slug) config.defaultLlmConnection = config.llmConnections[0]?.slug
  })
  if (!deleted) return false
  clearWorkspaceDefaultConnectionReferences((reference) => reference === slug)
  cleanupRemovedConnectionCredentials([slug])
  return true
}

/**
 * Leaves the engine's connection as the only one and as the default, whatever an older version stored. To be called at
 * start-up, before anything else reads connections.
 */
export function migrateLegacyLlmConnectionsConfig(): void {
  let removed: string[] = []
  updateStoredConfig((config) => {
    removed = (config.llmConnections ?? [])
      .filter(
        ({ slug, providerType }) =>
          slug !== ORVAN_CODE_CONNECTION_SLUG && (providerType as string) !== 'orvan',
      )
      .map(({ slug }) => slug)
    const hadLegacyKeys = removeLegacyKeys(config)
    return normalizeToOrvanCodeOnly(config) || hadLegacyKeys
  })
  cleanupRemovedConnectionCredentials(removed)
  // Which connection a workspace uses is no longer its own choice.
  clearWorkspaceDefaultConnectionReferences(() => true)
}

function removeLegacyKeys(config: StoredConfig): boolean {
  const stored = config as unknown as Record<string, unknown>
  const found = LEGACY_KEYS.filter((key) => key in stored)
  for (const key of found) delete stored[key]
  return found.length > 0
}

/** True when anything had to change. */
function normalizeToOrvanCodeOnly(config: StoredConfig): boolean {
  const previous = config.llmConnections ?? []
  const existing =
    previous.find(({ slug }) => slug === ORVAN_CODE_CONNECTION_SLUG) ??
    previous.find(({ providerType }) => (providerType as string) === 'orvan')
  const connections = [createOrvanCodeConnection(existing)]
  const changed =
    JSON.stringify(previous) !== JSON.stringify(connections) ||
    config.defaultLlmConnection !== ORVAN_CODE_CONNECTION_SLUG
  config.llmConnections = connections
  config.defaultLlmConnection = ORVAN_CODE_CONNECTION_SLUG
  return changed
}

function clearWorkspaceDefaultConnectionReferences(isGone: (slug: string) => boolean): void {
  try {
    for (const { rootPath } of loadStoredConfig()?.workspaces ?? []) {
      const slug = loadWorkspaceConfig(rootPath)?.defaults?.defaultLlmConnection
      if (slug === undefined || !isGone(slug)) continue
      updateWorkspaceDefaults(rootPath, (defaults) => delete defaults.defaultLlmConnection)
    }
  } catch (error) {
    console.error('Failed to clean up workspace default connection references:', error)
  }
}

/** Nobody waits for it: a secret that stays behind is not used any more. */
function cleanupRemovedConnectionCredentials(slugs: string[]): void {
  for (const slug of slugs) {
    getCredentialManager()
      .deleteLlmCredentials(slug)
      .catch((error: unknown) => {
        console.error(`[storage] Failed to delete the credentials of connection '${slug}':`, error)
      })
  }
}
