import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import {
  createEmptyConfig,
  getConfigPath,
  isStoredConfig,
  loadConfigCopy,
  saveConfig,
} from '@lumet/shared/config/global-config'
import { removeUnusedDraftFiles } from '@lumet/shared/config/drafts/session-drafts'
import { initializeReleaseNotes } from '@lumet/shared/config/shipped/release-notes'
import { initializeDocs } from '@lumet/shared/config/shipped/shipped-guides'
import { ensurePresetThemes } from '@lumet/shared/config/appearance/theme-files'
import { ensureToolIcons } from '@lumet/shared/config/appearance/tool-icons'
import { syncWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import { getConfigDir, getHomeConfigDir } from '@lumet/shared/config/user-folder'
import { ensureDefaultPermissions } from '@lumet/shared/dadud/policy/default-permissions'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { keepGoodCopy } from '@lumet/shared/utils/good-copy'
import { mendHandWritten } from '@lumet/shared/utils/hand-written-json'
import { removeLeftoversSync } from '@lumet/shared/utils/json-files'
import { DamagedFileError, readStoredJson } from '@lumet/shared/utils/stored-json'
import type { PlatformServices } from './platform-services'

/** Makes the user folder, clears it up and copies the files shipped with the app into it. */
export function bootstrapConfigArtifacts({ logger }: PlatformServices): void {
  ensureConfigDir()
  // A server can do its work without the others.
  const seeds = [
    initializeDocs,
    initializeReleaseNotes,
    ensureDefaultPermissions,
    ensureToolIcons,
    ensurePresetThemes,
  ]
  for (const step of [...seeds, clearUserFolders, removeUnusedDraftFiles, mendEngineSettings]) {
    try {
      step()
    } catch (error) {
      logger.warn('[bootstrap] Could not prepare the user folder:', error)
    }
  }
}

function mendEngineSettings(): void {
  mendHandWritten(join(getOrvanConfigDir(), 'settings.json'))
}

function clearUserFolders(): void {
  for (const folder of new Set([getConfigDir(), getHomeConfigDir()])) removeLeftoversSync(folder)
}

export function ensureGlobalConfigExists({ logger }: PlatformServices): void {
  const path = getConfigPath()
  try {
    if (readStoredJson(path, isStoredConfig)) {
      // Somebody may have changed it by hand since.
      keepGoodCopy(path, readFileSync(path))
      logger.info('[bootstrap] Global config found')
      return
    }
  } catch (error) {
    // Locked, perhaps, or on a drive that is away: it will be readable again.
    if (!(error instanceof DamagedFileError)) {
      return logger.error("[bootstrap] Global config can't be read now:", error)
    }
    logger.error('[bootstrap] Global config is damaged:', error.message)
    const copy = loadConfigCopy()
    if (copy) return saveConfig(copy)
  }
  saveConfig(createEmptyConfig())
  // The workspaces that the app keeps itself are still there, with all their sessions.
  syncWorkspaces()
  logger.info('[bootstrap] Initialized missing global config')
}
