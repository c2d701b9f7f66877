/*
 * Gives the system's light or dark preference as state, read once from the media query for the
 * first render and then followed through two listeners and one question to the main process.
 */
import { useEffect, useState } from 'react'
import type { Brightness } from './appearance'

const brightness = (isDark: boolean): Brightness => (isDark ? 'dark' : 'light')

/** The browser and the main process both tell it; whoever spoke last is right. */
export function useSystemPreference(): Brightness {
  // Where `matchMedia` does not exist the query is undefined, and the preference starts as
  // 'light'.
  const [query] = useState(() => globalThis.matchMedia?.('(prefers-color-scheme: dark)'))
  const [preference, setPreference] = useState(() => brightness(!!query?.matches))
  useEffect(() => {
    const api: Partial<typeof window.desktopApi> = window.desktopApi ?? {}
    const tell = (isDark: boolean) => setPreference(brightness(isDark))
    const onChange = (event: MediaQueryListEvent) => tell(event.matches)
    query?.addEventListener('change', onChange)
    const unsubscribe = api.onSystemThemeChange?.(tell)
    api.getSystemTheme?.().then(tell, () => {})
    return () => {
      query?.removeEventListener('change', onChange)
      unsubscribe?.()
    }
  }, [query])
  return preference
}
