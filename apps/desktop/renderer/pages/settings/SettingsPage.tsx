import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import type { ComponentType } from 'react'
import type { SettingsNavigationState } from '@/navigation/navigation-types'
import { AiSettingsPage } from './AiSettingsPage'

/** Every settings page, by its name. Menus offer those that stand here. */
export const SETTINGS_PAGE_COMPONENTS: { [Page in SettingsSubpage]?: ComponentType } = {
  ai: AiSettingsPage,
}

export function SettingsPage({ state }: { state: SettingsNavigationState }) {
  const Page = SETTINGS_PAGE_COMPONENTS[state.subpage] ?? AiSettingsPage
  return <Page />
}
