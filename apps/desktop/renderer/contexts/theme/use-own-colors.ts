/*
 * Holds the user's own colours as state, filled by one question to the desktop bridge at mount and
 * then by its change events.
 */
import type { ThemeOverrides } from '@lumet/shared/config/appearance/themes'
import { useEffect, useState } from 'react'

/** The colours of the user's `theme.json`, which hold over those of every theme. */
export function useOwnColors(): ThemeOverrides | null {
  const [colors, setColors] = useState<ThemeOverrides | null>(null)
  useEffect(() => {
    const api: Partial<typeof window.desktopApi> = window.desktopApi ?? {}
    // Turned off by the first change event, so that a slower answer with older colours cannot
    // overwrite it.
    let isAwaited = true
    const follow = (changed: ThemeOverrides | null) => {
      isAwaited = false
      setColors(changed)
    }
    const unsubscribe = api.onAppThemeChange?.(follow)
    api.getAppTheme?.().then(
      (stored) => isAwaited && setColors(stored),
      () => {},
    )
    return () => {
      isAwaited = false
      unsubscribe?.()
    }
  }, [])
  return colors
}
