import { existsSync } from 'node:fs'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import {
  createEmptyConfig,
  getConfigPath,
  loadStoredConfig,
  saveConfig,
} from '@lumet/shared/config/global-config'
import { initializeReleaseNotes } from '@lumet/shared/config/release-notes'
import { initializeDocs } from '@lumet/shared/config/shipped-guides'
import { ensurePresetThemes } from '@lumet/shared/config/theme-files'
import { ensureToolIcons } from '@lumet/shared/config/tool-icons'
import { syncWorkspaces } from '@lumet/shared/config/workspace-registry'
import { moveAsideSync } from '@lumet/shared/utils/json-files'
import type { PlatformServices } from './platform-services'

/** Makes the user folder and copies the files shipped with the app into it. */
export function bootstrapConfigArtifacts({ logger }: PlatformServices): void {
  ensureConfigDir()
  // A server can do its work without the others.
  for (const seed of [initializeDocs, initializeReleaseNotes, ensureToolIcons, ensurePresetThemes]) {
    try {
      seed()
    } catch (error) {
      logger.warn('[bootstrap] Could not copy shipped files:', error)
    }
  }
}

export function ensureGlobalConfigExists({ logger }: PlatformServices): void {
  if (loadStoredConfig()) {
    logger.info('[bootstrap] Global config found')
    return
  }
  if (existsSync(getConfigPath())) {
    logger.error(`[bootstrap] Global config can't be read, moved to ${moveAsideSync(getConfigPath())}`)
  }
  saveConfig(createEmptyConfig())
  // The workspaces that the app keeps itself are still there, with all their sessions.
  syncWorkspaces()
  logger.info('[bootstrap] Initialized missing global config')
}
