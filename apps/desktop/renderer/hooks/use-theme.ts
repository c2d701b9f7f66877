/*
 * Passes on the theme of the context, or resolves one anew when the caller brings overrides.
 */
import { DEFAULT_THEME, resolveTheme, type ThemeOverrides } from '@lumet/shared/config/appearance/themes'
import { useMemo } from 'react'
import { useTheme as useThemeContext, type ThemeContextType } from '@/contexts/theme/theme-context'

export interface UseThemeOptions {
  /** The user's own changes to whatever theme is chosen. */
  appTheme?: ThemeOverrides | null
}

export interface UseThemeResult extends Pick<
  ThemeContextType,
  'highlighterTheme' | 'highlighterConfig' | 'presetTheme' | 'isDark' | 'isScenic'
> {
  theme: ThemeOverrides
  defaultTheme: typeof DEFAULT_THEME
}

export function useTheme({ appTheme }: UseThemeOptions = {}): UseThemeResult {
  const context = useThemeContext()
  const { presetTheme, resolvedTheme, highlighterTheme, highlighterConfig, isDark, isScenic } = context
  // Overrides are spread last, so they win over the preset field by field at the top level. Pass
  // the same appTheme object between drawings, or the theme is resolved each time.
  const theme = useMemo(
    () => (appTheme ? resolveTheme({ ...presetTheme, ...appTheme }) : resolvedTheme),
    [appTheme, presetTheme, resolvedTheme],
  )
  return {
    theme,
    defaultTheme: DEFAULT_THEME,
    highlighterTheme,
    highlighterConfig,
    presetTheme,
    isDark,
    isScenic,
  }
}
