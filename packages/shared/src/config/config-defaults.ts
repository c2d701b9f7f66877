import { chmodSync, existsSync, mkdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { createLogger } from '@lumet/core/scoped-logger'
import {
  normalizeCyclablePermissionModes,
  parsePermissionMode,
  PERMISSION_MODE_ORDER,
} from '../dadud/permission-mode'
import { getOrvanConfigDir } from '../utils/orvan-config-dir'
import { getBundledAssetsDir } from '../utils/shipped-resources'
import { atomicWriteFileSync, moveAsideSync, readJsonFileSync } from '../utils/json-files'
import { isFolder } from '../utils/regular-files'
import type { ConfigDefaults } from './config-types'
import { getConfigDir, getHomeConfigDir } from './user-folder'

const FILE = 'config-defaults.json'

const log = createLogger('config')

export const FALLBACK_CONFIG_DEFAULTS: ConfigDefaults = {
  version: '1.0',
  description: 'Default configuration values for Orvan Code',
  defaults: {
    notificationsEnabled: true,
    colorTheme: 'default',
    autoCapitalisation: true,
    sendMessageKey: 'enter',
    spellCheck: false,
    keepAwakeWhileRunning: false,
    richToolDescriptions: true,
    extendedPromptCache: false,
    browserToolEnabled: true,
  },
  workspaceDefaults: {
    thinkingLevel: 'medium',
    permissionMode: 'allow-all',
    cyclablePermissionModes: [...PERMISSION_MODE_ORDER],
    localMcpServers: { enabled: true },
  },
}

export function getConfigDefaultsPath(): string {
  return join(getConfigDir(), FILE)
}

const syncedFolders = new Set<string>()

/** To be called at start-up, before any workspace is created and any default is read. */
export function ensureConfigDir(): void {
  mkdirSync(getConfigDir(), { recursive: true, mode: 0o700 })
  closeToOthers(getHomeConfigDir())
  // There the engine notes what the user works on. One that the user chose may be shared on purpose.
  if (!process.env.ORVAN_HOME) {
    mkdirSync(getOrvanConfigDir(), { recursive: true, mode: 0o700 })
    closeToOthers(getOrvanConfigDir())
  }
  syncConfigDefaults()
}

/** Whoever made the folder may have left it open to all users of the machine. */
function closeToOthers(folder: string): void {
  const mode = statSync(folder, { throwIfNoEntry: false })?.mode ?? 0
  if (process.platform === 'win32' || (mode & 0o077) === 0) return
  try {
    chmodSync(folder, 0o700)
  } catch (error) {
    log.warn(`Other users of this machine may look into ${folder}:`, error)
  }
}

/** Puts the shipped defaults over the user's copy, once in the life of the process. */
function syncConfigDefaults(): void {
  const folder = getConfigDir()
  if (syncedFolders.has(folder)) return
  syncedFolders.add(folder)

  try {
    putShippedDefaults()
  } catch (error) {
    // Those of the last start, or of the code itself, do as well.
    log.warn('The shipped defaults could not be stored:', error)
  }
}

function putShippedDefaults(): void {
  const path = getConfigDefaultsPath()
  // As containers make one for a file that they missed.
  if (isFolder(path)) moveAsideSync(path)
  const shippedFolder = getBundledAssetsDir('.')
  const shipped = shippedFolder && join(shippedFolder, FILE)
  if (shipped && existsSync(shipped)) {
    atomicWriteFileSync(path, readFileSync(shipped))
    log.debug('Synced config-defaults.json from bundled assets')
    return
  }
  log.debug(
    shipped
      ? `Bundled config-defaults.json not found at: ${shipped} - using fallback`
      : 'No bundled assets dir found - using fallback config-defaults',
  )
  if (!existsSync(path)) {
    atomicWriteFileSync(path, JSON.stringify(FALLBACK_CONFIG_DEFAULTS, null, 2))
  }
}

/** Raises when the file is missing or damaged. */
export function loadConfigDefaults(): ConfigDefaults {
  const path = getConfigDefaultsPath()
  if (!existsSync(path)) {
    throw new Error(
      `config-defaults.json not found at ${path}. Ensure ensureConfigDir() was called at startup.`,
    )
  }
  const config = readJsonFileSync(path) as ConfigDefaults
  const { workspaceDefaults } = config
  return {
    ...config,
    workspaceDefaults: {
      ...workspaceDefaults,
      permissionMode: parsePermissionMode(workspaceDefaults.permissionMode) ?? 'allow-all',
      cyclablePermissionModes: normalizeCyclablePermissionModes(workspaceDefaults.cyclablePermissionModes),
    },
  }
}
