/*
 * Turns a stored colour into CSS text for display, and knows which colour a status has by default.
 */
import { parseSystemColor, type EntityColor } from './entity-color'

/** The CSS colour for an inline style. Theme colours follow the theme by themselves. */
export function resolveEntityColor(color: EntityColor, isDark: boolean): string {
  if (typeof color === 'string') {
    // A text that is no valid theme colour, such as `foreground/101`, is shown as plain
    // `foreground`.
    const { name, opacity } = parseSystemColor(color) ?? { name: 'foreground' }
    const variable = `var(--${name})`
    // Compared with undefined because 0 is a valid opacity.
    return opacity === undefined ? variable : `color-mix(in oklab, ${variable} ${opacity}%, transparent)`
  }
  if (!isDark) return color.light
  // Only the lightness changes: 0.5 becomes 0.65, while chroma, hue and alpha stay.
  return color.dark ?? `oklch(from ${color.light} calc(l * 1.3) c h / alpha)`
}

const DEFAULT_STATUS_COLORS = new Map<string, EntityColor>([
  ['backlog', 'foreground/50'],
  ['todo', 'foreground/70'],
  ['needs-review', 'info'],
  ['done', 'success'],
  ['cancelled', 'foreground/40'],
])

export function getDefaultStatusColor(statusId: string): EntityColor {
  return DEFAULT_STATUS_COLORS.get(statusId) ?? 'foreground/50'
}
