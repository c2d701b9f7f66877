/*
 * Works out from a preset and the chosen brightness what is shown: the resolved theme, whether it
 * is dark, and which highlighter theme suits it. It reads no state, and a null preset gives the
 * defaults.
 */
import {
  DEFAULT_SYNTAX_THEME,
  getSyntaxTheme,
  resolveTheme,
  type SyntaxThemeConfig,
  type ThemeFile,
  type ThemeOverrides,
} from '@lumet/shared/config/appearance/themes'

export type Brightness = 'light' | 'dark'

export interface Appearance {
  resolvedTheme: ThemeOverrides
  /** Whether the user sees dark, which a theme can decide against the chosen mode. */
  isDark: boolean
  /** The theme shows a picture behind everything. */
  isScenic: boolean
  highlighterConfig: SyntaxThemeConfig
  highlighterTheme: string
}

export function getAppearance(preset: ThemeFile | null, resolvedMode: Brightness): Appearance {
  const resolvedTheme = resolveTheme(preset ?? undefined)
  const isScenic = resolvedTheme.mode === 'scenic' && !!resolvedTheme.backgroundImage
  const modes = preset?.supportedModes
  // A scenic theme or one that supports dark alone is dark even in light mode.
  const isDark = isScenic || (modes?.length === 1 && modes[0] === 'dark') || resolvedMode === 'dark'
  const highlighterConfig = preset?.syntaxTheme ?? DEFAULT_SYNTAX_THEME
  const shown: Brightness = isDark ? 'dark' : 'light'
  // Code follows a mode the preset supports: for a preset with only "light" in dark mode, isDark
  // is true but the highlighter theme is the light one.
  const codeMode = modes?.[0] && !modes.includes(shown) ? modes[0] : shown
  return {
    resolvedTheme,
    isDark,
    isScenic,
    highlighterConfig,
    highlighterTheme: getSyntaxTheme(highlighterConfig, codeMode === 'dark'),
  }
}
