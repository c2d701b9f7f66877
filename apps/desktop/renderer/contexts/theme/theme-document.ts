import {
  ALL_COLOR_KEYS,
  ownColorsToCSS,
  themeToCSS,
  type FontFamily,
  type ThemeColors,
  type ThemeFile,
  type ThemeOverrides,
} from '@lumet/shared/config/appearance/themes'
import type { Appearance, Brightness } from './appearance'
import { isBuiltInLook } from './load-preset'

const STYLE_ID = 'lumet-theme-overrides'

function setAttribute(name: string, value: string | false) {
  const root = document.documentElement
  if (value) root.setAttribute(name, value)
  else root.removeAttribute(name)
}

export function showChoice(themeId: string, font: FontFamily) {
  setAttribute('data-font', font === 'inter' && font)
  setAttribute('data-theme', !isBuiltInLook(themeId) && themeId)
  setAttribute('data-theme-override', 'true')
}

export function showAppearance(
  { resolvedTheme, isDark, isScenic }: Appearance,
  preset: ThemeFile | null,
  resolvedMode: Brightness,
  systemPreference: Brightness,
) {
  const root = document.documentElement
  root.classList.toggle('dark', isDark)
  root.classList.toggle('light', !isDark)
  // The window's first colours have had their time.
  root.style.removeProperty('color-scheme')
  const isUnsupported = !!preset?.supportedModes && !preset.supportedModes.includes(resolvedMode)
  setAttribute('data-theme-mismatch', (isUnsupported || resolvedMode !== systemPreference) && 'true')
  setAttribute('data-scenic', isScenic && 'true')
  if (isScenic) {
    root.style.setProperty('--background-image', `url(${JSON.stringify(resolvedTheme.backgroundImage)})`)
  } else root.style.removeProperty('--background-image')
}

/** A theme may come from anywhere, and pasted into a style sheet, other texts could draw over the page. */
function withColorsOnly(theme: ThemeOverrides): ThemeOverrides {
  const isColor = (value: string) => {
    const { style } = new Option()
    style.color = value
    // What refers to other values is only checked, and closed, when it is drawn.
    return style.color !== '' && !/\\|--|\/\*|\b(var|env|attr|if)\(/i.test(value) && isClosed(value)
  }
  const pick = (colors: ThemeColors): ThemeColors =>
    Object.fromEntries(
      ALL_COLOR_KEYS.flatMap((key) => (colors[key] && isColor(colors[key]) ? [[key, colors[key]]] : [])),
    )
  return {
    mode: theme.mode === 'scenic' ? 'scenic' : 'solid',
    ...pick(theme),
    dark: theme.dark && pick(theme.dark),
  }
}

const isClosed = (value: string) => value.split('(').length === value.split(')').length

/** While a preset loads, the colours before it stay, so that no others flash up in between. */
export function showColors(
  themeId: string,
  preset: ThemeFile | null,
  { resolvedTheme, isDark }: Appearance,
  ownColors: ThemeOverrides | null,
) {
  let style = document.getElementById(STYLE_ID)
  if (!style) {
    style = document.createElement('style')
    style.id = STYLE_ID
    document.head.append(style)
  }
  if (!preset && !isBuiltInLook(themeId)) return
  const rules = [
    preset && themeToCSS(withColorsOnly(resolvedTheme), isDark),
    ownColors && ownColorsToCSS(withColorsOnly(ownColors), isDark),
  ]
  // Stronger than the stylesheets' own colours, wherever in the page these stand.
  style.textContent = rules.map((css) => (css ? `html:root {\n  ${css}\n}\n` : '')).join('')
}
