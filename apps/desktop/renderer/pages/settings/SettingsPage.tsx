import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import { lazy, type ComponentType } from 'react'
import type { SettingsNavigationState } from '@/navigation/navigation-types'

const page = (load: () => Promise<ComponentType>) => lazy(async () => ({ default: await load() }))

/** Every settings page, by its name. Each is loaded once it is opened. */
export const SETTINGS_PAGE_COMPONENTS: { [Page in SettingsSubpage]?: ComponentType } = {
  appearance: page(async () => (await import('./AppearanceSettingsPage')).AppearanceSettingsPage),
  app: page(async () => (await import('./AppSettingsPage')).AppSettingsPage),
  ai: page(async () => (await import('./AiSettingsPage')).AiSettingsPage),
  input: page(async () => (await import('./InputSettingsPage')).InputSettingsPage),
  shortcuts: page(async () => (await import('./ShortcutsPage')).ShortcutsPage),
  memory: page(async () => (await import('./MemorySettingsPage')).MemorySettingsPage),
  server: page(async () => (await import('./ServerSettingsPage')).ServerSettingsPage),
  preferences: page(async () => (await import('./PreferencesPage')).PreferencesPage),
}

const FallbackPage = SETTINGS_PAGE_COMPONENTS.ai!

export function SettingsPage({ state }: { state: SettingsNavigationState }) {
  const Page = SETTINGS_PAGE_COMPONENTS[state.subpage] ?? FallbackPage
  return <Page />
}
