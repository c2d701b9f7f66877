/*
 * Checks the pure colour functions: hex parsing, the CSS declarations made from a theme, and the
 * merging of one theme over another. No files or shared state are involved.
 */
import { expect, test } from 'vitest'
import { DEFAULT_THEME, hexToRgbValues, mergeThemes, resolveTheme, themeToCSS } from './themes'

// At 0.7, the channels 51, 102 and 153 become 35.7, 71.4 and 107.1, then round to 36, 71 and 107.
// Hex with alpha and other notations give null.
test.each([
  ['#336699', 1, '51, 102, 153'],
  ['#336699', 0.7, '36, 71, 107'],
  ['f80', 1, '255, 136, 0'],
  ['#33669980', 1, null],
  ['oklch(0.5 0.1 20)', 1, null],
])('the channels of %s at %d are %s', (color, factor, values) => {
  expect(hexToRgbValues(color, factor)).toBe(values)
})

test('surfaces without a colour of their own follow the background', () => {
  const css = themeToCSS({ accent: '#336699' })
  expect(css.split('\n  ')).toEqual([
    '--accent: #336699;',
    '--accent-rgb: 36, 71, 107;',
    '--paper: var(--background);',
    '--navigator: var(--background);',
    '--input: var(--background);',
    '--popover: var(--background);',
    '--popover-solid: var(--background);',
    '--theme-mode: solid;',
  ])
  // Without a `dark` part, dark mode uses the same colours.
  expect(themeToCSS({ accent: '#336699' }, true)).toBe(css)
})

test('a theme is laid over another, its dark colours one by one', () => {
  const base = { name: 'Base', background: 'white', dark: { background: 'black' } }
  const override = { name: 'Other', accent: 'red', mode: 'scenic' as const, dark: { accent: 'pink' } }
  expect(mergeThemes(base, override)).toEqual({
    name: 'Base',
    background: 'white',
    accent: 'red',
    mode: 'scenic',
    dark: { background: 'black', accent: 'pink' },
  })
  // The theme names no dark colours, so its plain accent replaces the default's dark one too.
  expect(resolveTheme({ accent: 'red' }).dark).toEqual({ ...DEFAULT_THEME.dark, accent: 'red' })
})
