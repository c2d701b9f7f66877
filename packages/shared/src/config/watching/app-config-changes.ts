/*
 * Turns an edit of one of the app's own files into callbacks. The handler for the kind of file
 * reads it again, validates it where there is a validator, and notifies with the new content or
 * the validation result. Two pieces of remembered state, the known theme ids and the last
 * connections, hold back news that is none. The baseline fills them, so it should be taken before
 * the first edit is handled.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { permissionsConfigCache } from '../../dadud/policy/permissions-config'
import type { ChangeHandlers } from './config-watcher-callbacks'
import type { StoredConfig } from '../config-types'
import { getConfigPath, loadChangeableConfig, loadStoredConfig } from '../global-config'
import { loadPreferences } from '../preferences/preferences'
import { getAppThemesDir, loadAppTheme, loadPresetTheme, loadPresetThemes } from '../appearance/theme-files'
import { validateConfig } from '../validation/validate-global-config'
import { validatePreferences } from '../validation/validate-preferences'
import { tellStorageProblem } from '../../utils/storage-problems'
import type { AppKind } from './watched-paths'

/** Reads the app's own files after an edit and tells what became of them. */
export class AppConfigChanges {
  /**
   * Ids of the theme files seen so far, without '.json'. A removal is reported just for an id in
   * here.
   */
  private readonly knownThemes = new Set<string>()
  private connectionsJson = ''

  /** What exists now is no news later. */
  takeBaseline(): void {
    this.knownThemes.clear()
    try {
      for (const name of readdirSync(getAppThemesDir())) {
        if (name.endsWith('.json')) this.knownThemes.add(name.replace('.json', ''))
      }
    } catch (error) {
      // A themes folder that cannot be read ends up here and leaves the set empty; the connections
      // are still recorded below.
      debug('[ConfigWatcher] Error scanning themes:', error)
    }
    const config = loadStoredConfig()
    if (config) this.connectionsJson = connectionsJsonOf(config)
  }

  readonly handlers: ChangeHandlers<AppKind> = {
    config: (notify) => {
      const result = validateConfig()
      if (!result.valid) {
        // A reset removes it.
        const isUnreadable = existsSync(getConfigPath()) && !loadChangeableConfig()
        // Told when the file exists but cannot be loaded for a change, and before the validation
        // callback runs.
        if (isUnreadable) tellStorageProblem({ kind: 'copy-in-use', path: getConfigPath() })
        return notify('onValidationError', 'config.json', result)
      }
      const config = loadStoredConfig()
      if (!config) throw new Error('Failed to load config')
      // Sent for each valid edit, while the connections follow just if their JSON differs. A new
      // active session alone thus causes one callback, not two.
      notify('onConfigChange', config)
      const connectionsJson = connectionsJsonOf(config)
      if (connectionsJson === this.connectionsJson) return
      // Stored before the callback, so that the next edit is compared with what was reported last.
      this.connectionsJson = connectionsJson
      notify('onLlmConnectionsChange', config.llmConnections ?? [])
    },

    preferences: (notify) => {
      const result = validatePreferences()
      if (result.valid) notify('onPreferencesChange', loadPreferences())
      else notify('onValidationError', 'preferences.json', result)
    },

    'app-theme': (notify) => notify('onAppThemeChange', loadAppTheme()),

    'preset-theme': (notify, id) => {
      // The same event stands for an edit and a removal; whether the file still exists decides
      // which it was.
      if (existsSync(join(getAppThemesDir(), `${id}.json`))) {
        this.knownThemes.add(id)
        notify('onPresetThemeChange', id, loadPresetTheme(id))
      } else {
        // The delete returns false for an id that was never known or is already reported as gone,
        // and then the list is not announced either.
        if (!this.knownThemes.delete(id)) return
        notify('onPresetThemeChange', id, null)
      }
      notify('onPresetThemesListChange', loadPresetThemes())
    },

    'default-permissions': (notify) => {
      // Must come before the callback, or a listener that reads the permissions through this cache
      // could still get the old defaults.
      permissionsConfigCache.invalidateDefaults()
      notify('onDefaultPermissionsChange')
    },
  }
}

function connectionsJsonOf(config: StoredConfig): string {
  // A config without the field and one with an empty list both give '[]', so going from one to the
  // other is no change.
  return JSON.stringify(config.llmConnections ?? [])
}
