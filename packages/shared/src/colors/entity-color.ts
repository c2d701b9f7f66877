const SYSTEM_COLOR_NAMES = ['accent', 'info', 'success', 'destructive', 'foreground'] as const

/** A CSS colour for each theme; the dark one is derived when it is absent. */
export interface CustomColor {
  light: string
  dark?: string
}

/** The name of a theme colour, with or without an opacity in percent (`foreground/50`), or a custom colour. */
export type EntityColor = string | CustomColor

const SYSTEM_COLOR_PATTERN = /^([a-z]+)(\/(\d+))?$/
const CSS_COLOR_PATTERNS = [
  /^#([0-9A-Fa-f]{3}|[0-9A-Fa-f]{6}|[0-9A-Fa-f]{8})$/,
  /^oklch\(\s*[\d.]+\s+[\d.]+\s+[\d.]+(\s*\/\s*[\d.]+%?)?\s*\)$/,
  /^rgba?\(\s*\d+\s*,\s*\d+\s*,\s*\d+(\s*,\s*[\d.]+)?\s*\)$/,
  /^hsla?\(\s*\d+\s*,\s*\d+%\s*,\s*\d+%(\s*,\s*[\d.]+)?\s*\)$/,
]

export function parseSystemColor(text: string): { name: string; opacity?: number } | undefined {
  const [, name = '', , digits] = SYSTEM_COLOR_PATTERN.exec(text) ?? []
  if (!(SYSTEM_COLOR_NAMES as readonly string[]).includes(name)) return undefined
  if (digits === undefined) return { name }
  const opacity = Number(digits)
  return opacity <= 100 ? { name, opacity } : undefined
}

export function isValidSystemColor(text: string): boolean {
  return parseSystemColor(text) !== undefined
}

export function isValidCSSColor(text: string): boolean {
  return CSS_COLOR_PATTERNS.some((pattern) => pattern.test(text))
}
