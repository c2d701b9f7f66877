/*
 * Picks the settings page for a route and remembers visible pages opened by name.
 */
import {
  DEFAULT_SETTINGS_SUBPAGE,
  isValidSettingsSubpage,
  isVisibleSettingsSubpage,
  type SettingsSubpage,
} from '@lumet/shared/config/menus/settings-pages'
import * as storage from '@/lib/storage/local-storage'

const KEY = storage.KEYS.lastSettingsSubpage

/** Which page a settings route opens: a bare one reopens the last page. */
export function chooseSettingsSubpage(route: string, subpage: SettingsSubpage): SettingsSubpage {
  if (route === 'settings') {
    const last = storage.get<unknown>(KEY, 'app')
    const canReopen =
      typeof last === 'string' && isValidSettingsSubpage(last) && isVisibleSettingsSubpage(last)
    // "app" is what an empty memory reads as, so it never counts as a page to reopen.
    return canReopen && last !== 'app' ? last : subpage
  }
  // Hidden labels give way to the default page before anything is stored.
  const shown =
    subpage === 'labels' && !isVisibleSettingsSubpage(subpage) ? DEFAULT_SETTINGS_SUBPAGE : subpage
  if (isVisibleSettingsSubpage(shown)) storage.set(KEY, shown)
  return shown
}
