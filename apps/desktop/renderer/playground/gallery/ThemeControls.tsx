import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'
import { Monitor, Moon, Sun } from 'lucide-react'
import { SettingsSegmentedControl } from '@/components/settings/SettingsSegmentedControl'
import { BUNDLED_THEMES } from '@/contexts/theme/load-preset'
import { useTheme } from '@/contexts/theme/theme-context'

const MODES = [
  { value: 'light', label: 'Light', icon: <Sun /> },
  { value: 'dark', label: 'Dark', icon: <Moon /> },
  { value: 'system', label: 'System', icon: <Monitor /> },
] as const

export function ThemeControls() {
  const { mode, setMode, effectiveColorTheme, setColorTheme } = useTheme()
  return (
    <>
      <SettingsSegmentedControl
        aria-label="Mode"
        size="sm"
        value={mode}
        onValueChange={setMode}
        options={MODES}
      />
      <Select value={effectiveColorTheme || 'default'} onValueChange={setColorTheme}>
        <SelectTrigger aria-label="Theme" className="w-[170px]">
          <SelectValue placeholder="Theme" />
        </SelectTrigger>
        <SelectContent>
          {Object.entries(BUNDLED_THEMES).map(([id, { name }]) => (
            <SelectItem key={id} value={id}>
              {name || id}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </>
  )
}
