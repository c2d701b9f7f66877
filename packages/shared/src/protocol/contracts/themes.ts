/*
 * Types reading, changing and announcing the app's look. Presets and the colour theme go by theme
 * id, while the app theme is a set of overrides or null. A workspace can have a colour theme of
 * its own. Setting that theme and broadcasting its change are separate requests, each taking the
 * workspace id and the theme id, and the push delivers the same two values as one object.
 */
import type { PresetTheme, ThemeOverrides, ThemePreferences } from '../../config/appearance/themes'
import { localCall, localPush } from '../contract'

/**
 * A workspace without a theme of its own shows up as null from `getWorkspaceColorTheme` but as
 * undefined in the record of `getAllWorkspaceThemes`, so a strict comparison with null misses it
 * there. `loadPresetTheme` may answer null, so a stored theme id can't be assumed to have a
 * preset.
 */
export const THEMES = {
  onAppThemeChange: localPush<[theme: ThemeOverrides | null]>('theme:appChanged'),
  getAppTheme: localCall<() => Promise<ThemeOverrides | null>>('theme:getApp'),
  loadPresetThemes: localCall<() => Promise<PresetTheme[]>>('theme:getPresets'),
  loadPresetTheme: localCall<(themeId: string) => Promise<PresetTheme | null>>('theme:loadPreset'),
  getColorTheme: localCall<() => Promise<string>>('theme:getColorTheme'),
  setColorTheme: localCall<(themeId: string) => Promise<void>>('theme:setColorTheme'),
  broadcastThemePreferences: localCall<(preferences: ThemePreferences) => Promise<void>>(
    'theme:broadcastPreferences',
  ),
  onThemePreferencesChange: localPush<[preferences: ThemePreferences]>('theme:preferencesChanged'),
  getWorkspaceColorTheme: localCall<(workspaceId: string) => Promise<string | null>>(
    'theme:getWorkspaceColorTheme',
  ),
  setWorkspaceColorTheme: localCall<(workspaceId: string, themeId: string | null) => Promise<void>>(
    'theme:setWorkspaceColorTheme',
  ),
  getAllWorkspaceThemes: localCall<() => Promise<Record<string, string | undefined>>>(
    'theme:getAllWorkspaceThemes',
  ),
  broadcastWorkspaceThemeChange: localCall<(workspaceId: string, themeId: string | null) => Promise<void>>(
    'theme:broadcastWorkspaceTheme',
  ),
  onWorkspaceThemeChange: localPush<[change: { workspaceId: string; themeId: string | null }]>(
    'theme:workspaceThemeChanged',
  ),
}
