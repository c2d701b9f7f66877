/*
 * Brings together the stored preferences, the workspace's theme, a passing preview, the user's own
 * colors and the system's brightness, and settles on one theme id and one mode. The id leads to a
 * preset, and preset and mode lead to an appearance. Layout effects write these to the document,
 * while the same values go to components through the context and to code highlighting through its
 * own provider.
 */
import type { FontFamily, ThemeMode } from '@lumet/shared/config/appearance/themes'
import { HighlightThemeProvider } from '@lumet/ui/code/highlight-theme'
import { useLayoutEffect, useMemo, useState, type ReactNode } from 'react'
import { getAppearance } from './appearance'
import { ThemeContext, type ThemeContextType } from './theme-context'
import { showAppearance, showChoice, showColors } from './theme-document'
import { useOwnColors } from './use-own-colors'
import { usePreset } from './use-preset'
import { useSystemPreference } from './use-system-preference'
import { useThemePreferences } from './use-theme-preferences'
import { useWorkspaceColorTheme } from './use-workspace-color-theme'

export interface ThemeProviderProps {
  defaultMode?: ThemeMode
  defaultColorTheme?: string
  defaultFont?: FontFamily
  activeWorkspaceId?: string | null
  children: ReactNode
}

/** The one place that loads themes and changes how the document looks. */
export function ThemeProvider({
  defaultMode = 'system',
  defaultColorTheme = 'default',
  defaultFont = 'system',
  activeWorkspaceId = null,
  children,
}: ThemeProviderProps) {
  const { mode, colorTheme, font, change } = useThemePreferences({
    mode: defaultMode,
    colorTheme: defaultColorTheme,
    font: defaultFont,
  })
  const [workspaceColorTheme, setWorkspaceColorTheme] = useWorkspaceColorTheme(activeWorkspaceId)
  const [previewColorTheme, setPreviewColorTheme] = useState<string | null>(null)
  const ownColors = useOwnColors()
  const systemPreference = useSystemPreference()

  const resolvedMode = mode === 'system' ? systemPreference : mode
  // A preview wins over the workspace's theme, and that over the app's. Ending the preview means
  // setting it to null, which brings back whichever stands below; an empty string would still
  // count as a choice.
  const themeId = previewColorTheme ?? workspaceColorTheme ?? colorTheme
  // Follows the same order as the line above; the two must be changed together, or the context
  // names the wrong origin.
  const source = previewColorTheme !== null ? 'preview' : workspaceColorTheme !== null ? 'workspace' : 'app'
  const { preset, resolvedFrom, error } = usePreset(themeId)
  // getAppearance builds a new object on each call. Without the memo, every render would run the
  // effects below again and hand a new value to all readers of the context.
  const appearance = useMemo(() => getAppearance(preset, resolvedMode), [preset, resolvedMode])

  // Layout effects run before the browser paints, so a change of theme isn't preceded by a frame
  // in the old look.
  useLayoutEffect(() => showChoice(themeId, font), [themeId, font])
  useLayoutEffect(
    () => showAppearance(appearance, preset, resolvedMode, systemPreference),
    [appearance, preset, resolvedMode, systemPreference],
  )
  useLayoutEffect(
    () => showColors(themeId, preset, appearance, ownColors),
    [themeId, preset, appearance, ownColors],
  )

  const value = useMemo<ThemeContextType>(
    () => ({
      ...appearance,
      mode,
      colorTheme,
      font,
      // Passes on the changed field alone; its parameter hides the outer variable of the same
      // name.
      setMode: (mode) => change({ mode }),
      setColorTheme: (colorTheme) => change({ colorTheme }),
      setFont: (font) => change({ font }),
      activeWorkspaceId,
      workspaceColorTheme,
      setWorkspaceColorTheme,
      systemPreference,
      resolvedMode,
      effectiveColorTheme: themeId,
      effectiveColorThemeSource: source,
      previewColorTheme,
      setPreviewColorTheme,
      presetTheme: preset,
      themeResolvedFrom: resolvedFrom,
      themeLoadError: error,
    }),
    [
      appearance,
      mode,
      colorTheme,
      font,
      change,
      activeWorkspaceId,
      workspaceColorTheme,
      setWorkspaceColorTheme,
      systemPreference,
      resolvedMode,
      themeId,
      source,
      previewColorTheme,
      preset,
      resolvedFrom,
      error,
    ],
  )
  return (
    <ThemeContext value={value}>
      <HighlightThemeProvider theme={appearance.highlighterTheme}>{children}</HighlightThemeProvider>
    </ThemeContext>
  )
}
