import { isRecord } from '@lumet/core/is-record'
import { errorText } from '@lumet/core/error-text'
import { createLogger } from '@lumet/core/scoped-logger'
import { basename, isAbsolute, join, resolve } from 'node:path'
import { protectText, revealText } from '../credentials/protected-text'
import { isRecordOf, isText } from '../utils/field-checks'
import { withFileLockSync } from '../utils/file-lock'
import { getGoodCopyPath } from '../utils/good-copy'
import { expandPath, toPortablePath } from '../utils/paths'
import { isAbsent } from '../utils/regular-files'
import { readStoredJson, replaceStoredJson } from '../utils/stored-json'
import type { LlmConnection, StoredConfig } from './config-types'
import { hideProxyLogins, revealProxyLogins } from './proxy-logins'
import { needsPreparation, prepareWorkspace } from './workspaces/managed-workspaces'
import { giveOwnSlugs } from './workspaces/workspace-slugs'
import { getConfigDir } from './user-folder'

const log = createLogger('config')

export function getConfigPath(): string {
  return join(getConfigDir(), 'config.json')
}

export function createEmptyConfig(): StoredConfig {
  return { workspaces: [], activeWorkspaceId: null, activeSessionId: null }
}

/**
 * The global configuration, read anew; null when there is none. For one that can't be read, its last good copy stands in,
 * so that work goes on meanwhile. Whoever writes it back takes the next one.
 */
export function loadStoredConfig(): StoredConfig | null {
  const config = loadChangeableConfig()
  return config || isAbsent(getConfigPath()) ? config : loadConfigCopy()
}

/**
 * Null also when the file can't be read. A registered workspace whose folder can't be used as it is gets repaired on the
 * way.
 */
export function loadChangeableConfig(): StoredConfig | null {
  try {
    const stored = readConfig(getConfigPath())
    const config = stored?.workspaces.some(needsPreparation) ? lockConfig(prepareWorkspaces) : stored
    if (config) giveOwnSlugs(config.workspaces)
    return config
  } catch (error) {
    log.debug('loadStoredConfig failed:', errorText(error))
    return null
  }
}

/** The configuration as it was when it was last in order. */
export function loadConfigCopy(): StoredConfig | null {
  try {
    const config = readConfig(getGoodCopyPath(getConfigPath()))
    if (config) giveOwnSlugs(config.workspaces)
    return config
  } catch (error) {
    log.debug("The configuration's copy can't be read either:", errorText(error))
    return null
  }
}

export function isStoredConfig(value: unknown): value is StoredConfig {
  return isRecord(value) && Array.isArray(value.workspaces)
}

function readConfig(path: string): StoredConfig | null {
  const config = readStoredJson<StoredConfig>(path, isStoredConfig)
  if (!config) return null
  readEntries(config)
  if (config.llmConnections !== undefined) {
    const connections: unknown[] = Array.isArray(config.llmConnections) ? config.llmConnections : []
    config.llmConnections = connections.filter(isRecordOf({ slug: isText })) as LlmConnection[]
  }
  if (config.serverConfig?.token) config.serverConfig.token = revealText(config.serverConfig.token)
  if (config.networkProxy) config.networkProxy = revealProxyLogins(config.networkProxy)
  if (!config.workspaces.some((workspace) => workspace.id === config.activeWorkspaceId)) {
    config.activeWorkspaceId = config.workspaces[0]?.id ?? null
  }
  return config
}

/** One entry that no workspace can be made of costs no other its place. It is kept for whoever mends it. */
function readEntries(config: StoredConfig): void {
  const { unusableWorkspaces = [] } = config
  config.workspaces = config.workspaces.filter((entry) => {
    try {
      entry.rootPath = expandPath(entry.rootPath)
      if (!isText(entry.name)) entry.name = basename(entry.rootPath)
      if (!isAbsolute(entry.rootPath)) throw new Error('it names no folder')
      if (entry.remoteServer?.token) entry.remoteServer.token = revealText(entry.remoteServer.token)
      return true
    } catch (error) {
      log.warn(`A workspace in ${getConfigPath()} can't be used:`, errorText(error), entry)
      unusableWorkspaces.push(entry)
      return false
    }
  })
  if (unusableWorkspaces.length > 0) config.unusableWorkspaces = unusableWorkspaces
}

function prepareWorkspaces(): StoredConfig | null {
  const config = readConfig(getConfigPath())
  if (!config) return null
  const reservedPaths = new Set(config.workspaces.map((workspace) => resolve(workspace.rootPath)))
  let moved = false
  for (const workspace of config.workspaces) {
    try {
      if (prepareWorkspace(workspace, reservedPaths)) moved = true
    } catch (error) {
      log.debug(`Failed to prepare workspace ${workspace.rootPath}:`, errorText(error))
    }
  }
  if (moved) saveConfig(config)
  return config
}

/** Writes the whole record; to change something in the stored one, use `updateStoredConfig`. */
export function saveConfig(config: StoredConfig): void {
  const stored: StoredConfig = {
    ...config,
    workspaces: config.workspaces.map((workspace) => ({
      ...workspace,
      rootPath: toPortablePath(workspace.rootPath),
      ...(workspace.remoteServer && { remoteServer: protectToken(workspace.remoteServer) }),
    })),
    ...(config.serverConfig && { serverConfig: protectToken(config.serverConfig) }),
    ...(config.networkProxy && { networkProxy: hideProxyLogins(config.networkProxy) }),
  }
  lockConfig(() => replaceStoredJson(getConfigPath(), stored, isStoredConfig, { keepsCopy: true }))
}

function protectToken<T extends { token?: string }>(server: T): T {
  return server.token ? { ...server, token: protectText(server.token) } : server
}

/**
 * Changes the stored record, and keeps other processes from changing it meanwhile. Nothing is written when `change`
 * answers false. False when nothing was written, which includes a configuration that is missing. One that is there
 * but can't be read fails: the caller would report a change that nobody kept.
 */
export function updateStoredConfig(change: (config: StoredConfig) => boolean | void): boolean {
  if (isAbsent(getConfigPath())) return false
  return lockConfig(() => {
    const config = loadChangeableConfig()
    if (!config) throw new Error(`${getConfigPath()} can't be read, so nothing was changed.`)
    if (change(config) === false) return false
    saveConfig(config)
    return true
  })
}

export function lockConfig<T>(work: () => T): T {
  return withFileLockSync(getConfigPath(), work)
}
