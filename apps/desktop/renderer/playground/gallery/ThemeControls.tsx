/*
 * Offers a switch for light, dark or system mode and a list of the bundled colour themes. Both
 * read and set the shared theme context, so nothing is kept here.
 */
import { Monitor, Moon, Sun } from 'lucide-react'
import { OptionSelect } from '@/components/ui/OptionSelect'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'
import { BUNDLED_THEMES } from '@/contexts/theme/load-preset'
import { useTheme } from '@/contexts/theme/theme-context'

/**
 * `as const` keeps the values as these three literals and not just any string.
 */
const MODES = [
  { value: 'light', label: 'Light', icon: <Sun /> },
  { value: 'dark', label: 'Dark', icon: <Moon /> },
  { value: 'system', label: 'System', icon: <Monitor /> },
] as const

export function ThemeControls() {
  // An empty theme selects `default` in the list. A theme without a name is listed under its key.
  const { effectiveColorTheme, setColorTheme } = useTheme()
  return (
    <>
      <ThemeToggle />
      <OptionSelect
        aria-label="Theme"
        className="w-[170px]"
        value={effectiveColorTheme || 'default'}
        onValueChange={setColorTheme}
        options={Object.entries(BUNDLED_THEMES).map(([value, { name }]) => ({ value, label: name || value }))}
        placeholder="Theme"
      />
    </>
  )
}

function ThemeToggle() {
  const { mode, setMode } = useTheme()
  return (
    <SettingsSegmentedControl
      aria-label="Mode"
      size="sm"
      value={mode}
      onValueChange={setMode}
      options={MODES}
    />
  )
}
