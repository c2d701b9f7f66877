import { isVisibleSettingsSubpage, SETTINGS_PAGES } from '@lumet/shared/config/menus/settings-pages'
import { SETTINGS_PAGE_COMPONENTS } from './SettingsPage'

/** The settings pages that menus and the settings' own list offer. */
export function getSettingsItems() {
  return SETTINGS_PAGES.filter(
    ({ id }) =>
      isVisibleSettingsSubpage(id) &&
      SETTINGS_PAGE_COMPONENTS[id] &&
      (id !== 'server' || window.desktopApi.isServerModeOffered()),
  )
}
