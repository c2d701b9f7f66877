import { isRecord } from '@lumet/core/is-record'
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { withFileLockSync } from '../../utils/file-lock'
import { loadStoredJson, replaceStoredJson } from '../../utils/stored-json'
import { isTimeZone } from '../../utils/time-zone'
import { getConfigDir } from '../user-folder'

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

/** Raises when they can't be read now. Where the file is damaged, its last good copy counts. */
export function loadPreferences(): UserPreferences {
  return loadStoredJson<UserPreferences>(getPreferencesPath(), isRecord, { keepsCopy: true }) ?? {}
}

/** For whoever can go on without them. */
export function loadPreferencesIfReadable(): UserPreferences {
  try {
    return loadPreferences()
  } catch (error) {
    console.warn(`${getPreferencesPath()} can't be read now:`, error)
    return {}
  }
}

export function savePreferences(preferences: UserPreferences): void {
  const path = getPreferencesPath()
  mkdirSync(dirname(path), { recursive: true })
  replaceStoredJson(path, preferences, isRecord, { keepsCopy: true })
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

/** The clock of the app's own user, whose machine may keep another time. */
export function getChosenTimeZone(): string | undefined {
  const zone = loadPreferencesIfReadable().timezone?.trim()
  return zone && isTimeZone(zone) ? zone : undefined
}

/** Whether the agent names the app as co-author in git commits. */
export function getCoAuthorPreference(): boolean {
  return loadPreferencesIfReadable().includeCoAuthoredBy ?? true
}
