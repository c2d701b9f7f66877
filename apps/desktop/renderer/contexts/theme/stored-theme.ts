import type { FontFamily, ThemePreferences } from '@lumet/shared/config/appearance/themes'
import { KEYS, get, set } from '@/lib/storage/local-storage'

export interface StoredTheme extends Omit<ThemePreferences, 'font'> {
  font?: FontFamily
  /** The colour theme was chosen here; else the app's configuration names it. */
  isUserOverride?: boolean
}

export function readStoredTheme(): StoredTheme | null {
  return get<StoredTheme | null>(KEYS.theme, null)
}

export function storeTheme({ mode, colorTheme, font }: ThemePreferences, isUserOverride: boolean) {
  set(KEYS.theme, { mode, colorTheme, font, ...(isUserOverride && { isUserOverride }) })
}
