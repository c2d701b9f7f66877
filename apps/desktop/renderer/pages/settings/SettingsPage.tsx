/*
 * Maps the name of a settings page to a component and renders the one the navigation state asks
 * for. A page comes either from a module of its own or from the shared engine page with a fixed
 * tab. Both kinds go through `lazy`, so rendering suspends while the module loads and a `Suspense`
 * boundary has to stand somewhere above.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import { useAtomValue } from 'jotai'
import { lazy, type ComponentType } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { SettingsNavigationState } from '@/navigation/navigation-types'
import type { OrvanSettingsTab } from './engine/OrvanSettingsPage'

/**
 * `lazy` wants a module with a `default` export, while the pages are named exports, hence the
 * wrapping. Call it at module level: a lazy component made during a render would be a new type
 * each time and lose its state.
 */
const page = (load: () => Promise<ComponentType>) => lazy(async () => ({ default: await load() }))

/**
 * The chosen page is rendered without props, so the tab is bound here. Two tabs are two component
 * types, so going from `hooks` to `extensions` mounts the engine page afresh.
 */
const enginePage = (tab: OrvanSettingsTab) =>
  page(async () => {
    const { OrvanSettingsPage } = await import('./engine/OrvanSettingsPage')
    return () => <OrvanSettingsPage tab={tab} />
  })

/** Every settings page, by its name. Each is loaded once it is opened. */
export const SETTINGS_PAGE_COMPONENTS: Record<SettingsSubpage, ComponentType | undefined> = {
  general: enginePage('general'),
  appearance: page(async () => (await import('./AppearanceSettingsPage')).AppearanceSettingsPage),
  app: page(async () => (await import('./AppSettingsPage')).AppSettingsPage),
  ai: page(async () => (await import('./AiSettingsPage')).AiSettingsPage),
  input: page(async () => (await import('./InputSettingsPage')).InputSettingsPage),
  shortcuts: page(async () => (await import('./ShortcutsPage')).ShortcutsPage),
  memory: page(async () => (await import('./MemorySettingsPage')).MemorySettingsPage),
  mcpServers: enginePage('mcpServers'),
  hooks: enginePage('hooks'),
  extensions: enginePage('extensions'),
  permissions: page(async () => (await import('./PermissionsSettingsPage')).PermissionsSettingsPage),
  workspace: page(async () => (await import('./WorkspaceSettingsPage')).WorkspaceSettingsPage),
  labels: FEATURE_FLAGS.sessionLabelsUi
    ? page(async () => (await import('./LabelsSettingsPage')).LabelsSettingsPage)
    : undefined,
  messaging: page(async () => (await import('./MessagingSettingsPage')).MessagingSettingsPage),
  server: page(async () => (await import('./ServerSettingsPage')).ServerSettingsPage),
  preferences: page(async () => (await import('./PreferencesPage')).PreferencesPage),
}

/** The general page stands in for one that is switched off. */
function getSettingsPageComponent(subpage: SettingsSubpage): ComponentType {
  // With its flag off, `labels` is undefined in the table and ends up here as the general page.
  // The `!` holds as long as `general` itself is not put behind a flag.
  return SETTINGS_PAGE_COMPONENTS[subpage] ?? SETTINGS_PAGE_COMPONENTS.general!
}

export function SettingsPage({ state }: { state: SettingsNavigationState }) {
  // The key is the workspace id, so when it changes React unmounts the page and mounts a new one
  // with empty state.
  const Page = getSettingsPageComponent(state.subpage)
  // Many settings are the workspace's: those of the last one must not be shown, or saved, for the next.
  return <Page key={useAtomValue(windowWorkspaceIdAtom)} />
}
