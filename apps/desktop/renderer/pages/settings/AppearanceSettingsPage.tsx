/*
 * Puts together the appearance page and loads the preset themes once for the two sections that
 * offer them. Until they are there, or if loading fails, both get an empty list and the rest of
 * the page works as usual.
 */
import type { PresetTheme } from '@lumet/shared/config/appearance/themes'
import { PET_WINDOW } from '@lumet/shared/protocol/contracts/pet-window'
import { useLoaded } from '@lumet/ui/lib/use-loaded'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { InterfaceSettings } from './appearance/InterfaceSettings'
import { PetSettings } from './appearance/PetSettings'
import { ThemeSettings } from './appearance/ThemeSettings'
import { ToolIcons } from './appearance/ToolIcons'
import { WorkspaceThemes } from './appearance/WorkspaceThemes'

/**
 * One shared array, so that renders without themes pass on the same reference each time.
 */
const NONE: PresetTheme[] = []

async function loadThemes(): Promise<PresetTheme[]> {
  try {
    // The theme with the id `default` is left out of what the sections receive.
    return (await window.desktopApi.loadPresetThemes()).filter(({ id }) => id !== 'default')
  } catch (error) {
    console.error('Failed to load the themes:', error)
    return NONE
  }
}

/** How the app looks, and in which language it speaks. */
export function AppearanceSettingsPage() {
  const { value: themes = NONE } = useLoaded('themes', loadThemes)
  return (
    <SettingsPageFrame page="appearance">
      <ThemeSettings themes={themes} />
      <WorkspaceThemes themes={themes} />
      <InterfaceSettings />
      {/* The windows of a distant server have none. */}
      {window.desktopApi.isChannelAvailable(PET_WINDOW.setPetWindowEnabled.channel) && <PetSettings />}
      <ToolIcons />
    </SettingsPageFrame>
  )
}
