/*
 * Judges a colour of unknown shape and reports what is wrong with it as messages. The schema takes
 * any value at first and leaves the decision to `findColorIssues`, where an empty list means
 * valid. The names, opacities and CSS forms allowed are defined in `entity-color`, so the messages
 * here, which list them, have to be changed along with it.
 */
import * as z from 'zod'
import { isValidCSSColor, isValidSystemColor, type EntityColor } from './entity-color'

/** The messages go to whoever edits the file by hand, often an agent, and so say what to write instead. */
export const EntityColorSchema = z.custom<EntityColor>().superRefine((color: unknown, context) => {
  for (const message of findColorIssues(color)) context.addIssue({ code: 'custom', message })
})

function findColorIssues(color: unknown): string[] {
  if (typeof color === 'string') {
    if (isValidSystemColor(color)) return []
    return [
      `Invalid color "${color}". System colors: accent, info, success, destructive, foreground (with optional /opacity 0-100). Examples: "accent", "foreground/50". For custom hex colors use an object: { "light": "#RRGGBB" }. See statuses.md for full color format reference.`,
    ]
  }
  // Null and arrays are also of type `object`, so they need tests of their own, and the message
  // says `got object` for both.
  if (typeof color !== 'object' || color === null || Array.isArray(color)) {
    return [
      `Invalid color value (got ${typeof color}). Must be a system color string ("accent", "foreground/50") or a custom color object ({ "light": "#hex", "dark?": "#hex" }). See statuses.md for full color format reference.`,
    ]
  }
  const { light, dark } = color as { light?: unknown; dark?: unknown }
  // Without a usable `light` this is the only issue, whatever `dark` holds. After this point both
  // fields are checked, so two bad colours give two issues.
  if (typeof light !== 'string') {
    return [
      'Custom color object requires a "light" field with a valid CSS color. Example: { "light": "#EF4444", "dark": "#F87171" }. Supported formats: #RGB, #RRGGBB, #RRGGBBAA, oklch(...), rgb(...), hsl(...).',
    ]
  }
  const issues: string[] = []
  if (!isValidCSSColor(light)) {
    issues.push(
      `Invalid "light" color "${light}". Supported CSS formats: #RGB, #RRGGBB, #RRGGBBAA, oklch(L C H), rgb(r, g, b), hsl(h, s%, l%). Example: "#EF4444" or "oklch(0.7 0.15 20)".`,
    )
  }
  if (dark !== undefined && !(typeof dark === 'string' && isValidCSSColor(dark))) {
    const shown = typeof dark === 'string' ? dark : JSON.stringify(dark)
    issues.push(
      `Invalid "dark" color "${shown}". Must be a valid CSS color (same formats as "light"). Omit "dark" entirely to auto-derive from light (+30% brightness).`,
    )
  }
  return issues
}
