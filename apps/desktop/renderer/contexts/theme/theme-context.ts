import type {
  FontFamily,
  ThemeFile,
  ThemeMode,
  ThemePreferences,
} from '@lumet/shared/config/appearance/themes'
import { createContext, use } from 'react'
import type { Appearance, Brightness } from './appearance'
import type { LoadedPreset } from './load-preset'

export interface ThemeContextType extends ThemePreferences, Appearance {
  setMode: (mode: ThemeMode) => void
  setColorTheme: (themeId: string) => void
  setFont: (font: FontFamily) => void
  activeWorkspaceId: string | null
  /** Null: the workspace looks like the app. */
  workspaceColorTheme: string | null
  setWorkspaceColorTheme: (themeId: string | null) => void
  systemPreference: Brightness
  /** The chosen mode, or the system's. What is seen may differ: see `isDark`. */
  resolvedMode: Brightness
  effectiveColorTheme: string
  effectiveColorThemeSource: 'preview' | 'workspace' | 'app'
  /** Shown before it is chosen; never stored. */
  previewColorTheme: string | null
  setPreviewColorTheme: (themeId: string | null) => void
  presetTheme: ThemeFile | null
  themeResolvedFrom: LoadedPreset['resolvedFrom']
  themeLoadError: string | null
}

export const ThemeContext = createContext<ThemeContextType | null>(null)

export function useTheme(): ThemeContextType {
  const theme = use(ThemeContext)
  if (!theme) throw new Error('useTheme must be used within a ThemeProvider')
  return theme
}
