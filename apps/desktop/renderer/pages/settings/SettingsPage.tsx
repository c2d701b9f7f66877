import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import { lazy, type ComponentType } from 'react'
import type { SettingsNavigationState } from '@/navigation/navigation-types'

const page = (load: () => Promise<ComponentType>) => lazy(async () => ({ default: await load() }))

/** Every settings page, by its name. Each is loaded once it is opened. */
export const SETTINGS_PAGE_COMPONENTS: { [Page in SettingsSubpage]?: ComponentType } = {
  ai: page(async () => (await import('./AiSettingsPage')).AiSettingsPage),
  input: page(async () => (await import('./InputSettingsPage')).InputSettingsPage),
  memory: page(async () => (await import('./MemorySettingsPage')).MemorySettingsPage),
}

const FallbackPage = SETTINGS_PAGE_COMPONENTS.ai!

export function SettingsPage({ state }: { state: SettingsNavigationState }) {
  const Page = SETTINGS_PAGE_COMPONENTS[state.subpage] ?? FallbackPage
  return <Page />
}
