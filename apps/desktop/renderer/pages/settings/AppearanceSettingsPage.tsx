import type { PresetTheme } from '@lumet/shared/config/appearance/themes'
import { useCallback, useEffect, useState } from 'react'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { InterfaceSettings } from './appearance/InterfaceSettings'
import { PetSettings } from './appearance/PetSettings'
import { ThemeSettings } from './appearance/ThemeSettings'
import { ToolIcons } from './appearance/ToolIcons'
import { WorkspaceThemes } from './appearance/WorkspaceThemes'

/** How the app looks, and in which language it speaks. */
export function AppearanceSettingsPage() {
  const [themes, setThemes] = useState<PresetTheme[]>([])
  const load = useCallback(async () => {
    try {
      const presets = await window.desktopApi.loadPresetThemes()
      setThemes(presets.filter(({ id }) => id !== 'default'))
    } catch (error) {
      console.error('Failed to load the themes:', error)
    }
  }, [])
  useEffect(() => void load(), [load])
  return (
    <SettingsPageFrame page="appearance">
      <ThemeSettings themes={themes} />
      <WorkspaceThemes themes={themes} />
      <InterfaceSettings />
      <PetSettings />
      <ToolIcons />
    </SettingsPageFrame>
  )
}
