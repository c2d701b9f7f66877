/*
 * Keeps mode, font and colour theme in React state, in local storage and, through the desktop
 * bridge, in step with other windows. Local changes go through `change`, which stores and
 * broadcasts them; broadcasts from elsewhere go straight to `apply`, which stores them without
 * sending them on.
 */
import type { ThemePreferences } from '@lumet/shared/config/appearance/themes'
import { useCallback, useEffect, useRef, useState } from 'react'
import { isBuiltInLook } from './load-preset'
import { readStoredTheme, storeTheme } from './stored-theme'

/** What the user chose, kept alike in all windows. */
export function useThemePreferences(defaults: ThemePreferences) {
  const [preferences, setPreferences] = useState<ThemePreferences>(() => {
    // A stored colour theme counts only with its override mark, while a stored mode or font counts
    // without it.
    const stored = readStoredTheme()
    return {
      mode: stored?.mode ?? defaults.mode,
      font: stored?.font ?? defaults.font,
      colorTheme: (stored?.isUserOverride && stored.colorTheme) || defaults.colorTheme,
    }
  })
  // Holds the newest values outside of rendering, so two changes before the next render build on
  // each other.
  const current = useRef(preferences)
  const isApplyingBroadcast = useRef(false)

  const apply = useCallback((changes: Partial<ThemePreferences>, isUserOverride: boolean) => {
    current.current = { ...current.current, ...changes }
    setPreferences(current.current)
    storeTheme(current.current, isUserOverride)
  }, [])

  const change = useCallback(
    (changes: Partial<ThemePreferences>) => {
      // Choosing a colour theme sets the mark; changing just the font keeps whatever mark was
      // stored.
      apply(changes, 'colorTheme' in changes || !!readStoredTheme()?.isUserOverride)
      const api: Partial<typeof window.desktopApi> = window.desktopApi ?? {}
      if (!isApplyingBroadcast.current) void api.broadcastThemePreferences?.(current.current)
    },
    [apply],
  )

  useEffect(() => {
    const api: Partial<typeof window.desktopApi> = window.desktopApi ?? {}
    if (!readStoredTheme()?.isUserOverride) {
      api.getColorTheme?.().then(
        (colorTheme) => {
          if (!colorTheme || isBuiltInLook(colorTheme)) return
          // Not stored here, so the configuration can name another theme at the next start.
          current.current = { ...current.current, colorTheme }
          setPreferences(current.current)
        },
        () => {},
      )
    }
    return api.onThemePreferencesChange?.(({ mode, colorTheme, font }) => {
      isApplyingBroadcast.current = true
      apply({ mode, colorTheme, font }, true)
      setTimeout(() => {
        isApplyingBroadcast.current = false
      })
    })
  }, [apply])

  return { ...preferences, change }
}
