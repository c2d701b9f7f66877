import type { PresetTheme } from '@lumet/shared/config/appearance/themes'

/** For a menu of colour themes; the first entry chooses none. */
export function toThemeOptions(defaultLabel: string, themes: PresetTheme[]) {
  return [
    { value: 'default', label: defaultLabel },
    ...themes.map(({ id, theme }) => ({ value: id, label: theme.name || id })),
  ]
}
