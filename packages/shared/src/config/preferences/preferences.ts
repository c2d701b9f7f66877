import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { withFileLockSync } from '../../utils/file-lock'
import { readJsonFileSync } from '../../utils/json-files'
import { replaceJsonFileSync } from '../../utils/replaceable-json-file'
import { getConfigDir } from '../user-folder'

const log = createLogger('preferences')

export interface UserPreferences {
  name?: string
  timezone?: string
  location?: { city?: string; region?: string; country?: string }
  language?: string
  notes?: string
  updatedAt?: number
  includeCoAuthoredBy?: boolean
  diffViewer?: Record<string, unknown>
}

export function getPreferencesPath(): string {
  return join(getConfigDir(), 'preferences.json')
}

export function loadPreferences(): UserPreferences {
  const path = getPreferencesPath()
  if (!existsSync(path)) return {}
  try {
    const stored = readJsonFileSync(path)
    return isRecord(stored) ? stored : {}
  } catch (error) {
    log.warn(`Could not read ${path}:`, error)
    return {}
  }
}

export function savePreferences(preferences: UserPreferences): void {
  const path = getPreferencesPath()
  mkdirSync(dirname(path), { recursive: true })
  replaceJsonFileSync(path, preferences, isRecord)
}

/** Lays the given fields over the stored ones, inside `location` and `diffViewer` too, and gives the result. */
export function updatePreferences(update: UserPreferences): UserPreferences {
  return withFileLockSync(getPreferencesPath(), () => {
    const stored = loadPreferences()
    const merged = { ...stored, ...update }
    if (update.location) merged.location = { ...stored.location, ...update.location }
    if (update.diffViewer) merged.diffViewer = { ...stored.diffViewer, ...update.diffViewer }
    savePreferences(merged)
    return merged
  })
}

/** Whether the agent names the app as co-author in git commits. */
export function getCoAuthorPreference(): boolean {
  return loadPreferences().includeCoAuthoredBy ?? true
}
