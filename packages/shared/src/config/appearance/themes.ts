export const COLOR_KEYS = ['background', 'foreground', 'accent', 'info', 'success', 'destructive'] as const
const SURFACE_KEYS = ['paper', 'navigator', 'input', 'popover', 'popoverSolid'] as const
export const ALL_COLOR_KEYS = [...COLOR_KEYS, ...SURFACE_KEYS] as const

/** Any colour that CSS accepts, by what it is for. */
export type ThemeColors = { [K in (typeof ALL_COLOR_KEYS)[number]]?: string }

/** The content of the app's own `theme.json`. */
export interface ThemeOverrides extends ThemeColors {
  mode?: 'solid' | 'scenic'
  backgroundImage?: string
  dark?: ThemeColors
}

/** Names of the code highlighter's themes. */
export interface SyntaxThemeConfig {
  light?: string
  dark?: string
}

export interface ThemeFile extends ThemeOverrides {
  name: string
  description?: string
  author?: string
  license?: string
  source?: string
  supportedModes?: ('light' | 'dark')[]
  syntaxTheme?: SyntaxThemeConfig
}

export interface PresetTheme {
  id: string
  path: string
  theme: ThemeFile
}

export type ThemeMode = 'light' | 'dark' | 'system'
export type FontFamily = 'inter' | 'system'

/** How the user wants all windows to look. */
export interface ThemePreferences {
  mode: ThemeMode
  /** A preset's id; "default" is the built-in look. */
  colorTheme: string
  font: FontFamily
}

export const DEFAULT_THEME: ThemeOverrides & { dark: ThemeColors } = {
  background: 'oklch(0.98 0.003 265)',
  foreground: 'oklch(0.185 0.01 270)',
  accent: 'oklch(0.58 0.22 293)',
  info: 'oklch(0.75 0.16 70)',
  success: 'oklch(0.55 0.17 145)',
  destructive: 'oklch(0.58 0.24 28)',
  dark: {
    background: 'oklch(0.145 0.015 270)',
    foreground: 'oklch(0.95 0.01 270)',
    accent: 'oklch(0.65 0.22 293)',
    info: 'oklch(0.78 0.14 70)',
    success: 'oklch(0.60 0.17 145)',
    destructive: 'oklch(0.65 0.22 28)',
  },
}

/** The default theme's background for what takes hex colours only. */
export const BACKGROUND_HEX = { light: '#faf9fb', dark: '#302f33' }

export function getBackgroundColor(isDark: boolean): string {
  return BACKGROUND_HEX[isDark ? 'dark' : 'light']
}

export const DEFAULT_SYNTAX_THEME: Required<SyntaxThemeConfig> = {
  light: 'github-light',
  dark: 'github-dark',
}

export function getSyntaxTheme(config: SyntaxThemeConfig | undefined, isDark: boolean): string {
  const mode = isDark ? 'dark' : 'light'
  return config?.[mode] ?? DEFAULT_SYNTAX_THEME[mode]
}

/** The theme with the default one's colours where it names none. Colours without a dark form hold in both modes. */
export function resolveTheme(theme: ThemeOverrides | undefined): ThemeOverrides {
  if (!theme) return DEFAULT_THEME
  return mergeThemes(DEFAULT_THEME, { ...theme, dark: theme.dark ?? pickColors(theme) })
}

/** Only colours, mode and image are taken from the override; a name, say, stays the base's. */
export function mergeThemes<T extends ThemeOverrides>(base: T, override: ThemeOverrides | undefined): T {
  if (!override) return base
  return {
    ...base,
    ...pickColors(override),
    ...(override.mode !== undefined && { mode: override.mode }),
    ...(override.backgroundImage !== undefined && { backgroundImage: override.backgroundImage }),
    ...(override.dark && { dark: { ...base.dark, ...pickColors(override.dark) } }),
  }
}

function pickColors(theme: ThemeColors): ThemeColors {
  return Object.fromEntries(
    ALL_COLOR_KEYS.filter((key) => theme[key] !== undefined).map((key) => [key, theme[key]]),
  )
}

/** The channels of a hex colour as CSS wants them inside `rgb()`; a factor below 1 darkens. */
export function hexToRgbValues(color: string, factor = 1): string | null {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color)?.[1]
  if (!digits) return null
  const pairs = digits.length === 3 ? [...digits].map((digit) => digit + digit) : (digits.match(/../g) ?? [])
  return pairs.map((pair) => Math.round(Number.parseInt(pair, 16) * factor)).join(', ')
}

/** The declarations that a `:root` rule needs for the theme. */
export function themeToCSS(theme: ThemeOverrides, isDark = false): string {
  return declare([...listColors(theme, isDark, 'var(--background)'), ['theme-mode', theme.mode ?? 'solid']])
}

/** The declarations of single colours over any theme. What they don't name stays the theme's. */
export function ownColorsToCSS(colors: ThemeOverrides, isDark: boolean): string {
  return declare(listColors(colors, isDark))
}

type Declaration = [name: string, value: string | null | undefined]

function listColors(theme: ThemeOverrides, isDark: boolean, plainSurface?: string): Declaration[] {
  const colors: ThemeColors = isDark ? { ...theme, ...theme.dark } : theme
  const surface = colors.background ?? plainSurface
  return [
    ['background', colors.background],
    ['foreground', colors.foreground],
    ['foreground-rgb', colors.foreground && hexToRgbValues(colors.foreground)],
    ['accent', colors.accent],
    ['accent-rgb', colors.accent && hexToRgbValues(colors.accent, 0.7)],
    ['info', colors.info],
    ['success', colors.success],
    ['destructive', colors.destructive],
    ['paper', colors.paper ?? surface],
    ['navigator', colors.navigator ?? surface],
    ['input', colors.input ?? surface],
    ['popover', colors.popover ?? surface],
    ['popover-solid', colors.popoverSolid ?? colors.popover ?? surface],
  ]
}

function declare(declarations: Declaration[]): string {
  return declarations
    .filter(([, value]) => value)
    .map(([name, value]) => `--${name}: ${value};`)
    .join('\n  ')
}
