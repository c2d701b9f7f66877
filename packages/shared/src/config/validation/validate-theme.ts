/*
 * Checks theme texts against one of two schemas. A preset needs a name and may carry unknown
 * fields, while an override needs no name but refuses fields it doesn't know. Both build on the
 * same colour and scene fields, so a key added to ALL_COLOR_KEYS is accepted in both.
 */
import { readFileSync } from 'node:fs'
import * as z from 'zod'
import { ALL_COLOR_KEYS, COLOR_KEYS } from '../appearance/themes'
import { checkJsonText } from './check-file'
import type { ValidationResult } from './validation-types'

/** The syntax of a colour is left to the page that shows it. */
const CSSColorSchema = z.string().min(1)

const ColorField = CSSColorSchema.optional()
/**
 * Object.fromEntries forgets which keys it was given, so the cast restores them for the schemas
 * built from this object.
 */
const colorFields = Object.fromEntries(ALL_COLOR_KEYS.map((key) => [key, ColorField])) as Record<
  (typeof ALL_COLOR_KEYS)[number],
  typeof ColorField
>

const sceneFields = {
  mode: z.enum(['solid', 'scenic']).optional(),
  backgroundImage: z.string().optional(),
}

/**
 * The refinement looks at the top level only: a preset whose colours all sit under `dark` is
 * refused.
 */
const PresetThemeSchema = z
  .looseObject({
    name: z.string().min(1, 'Theme name is required'),
    description: z.string().optional(),
    author: z.string().optional(),
    license: z.string().optional(),
    source: z.string().optional(),
    supportedModes: z.array(z.enum(['light', 'dark'])).optional(),
    ...colorFields,
    ...sceneFields,
    dark: z.record(z.string(), z.unknown()).optional(),
    syntaxTheme: z.object({ light: z.string().optional(), dark: z.string().optional() }).optional(),
  })
  .refine((theme) => COLOR_KEYS.some((name) => theme[name] !== undefined), {
    message:
      'Theme must have at least one color property (background, foreground, accent, info, success, or destructive)',
  })

/**
 * Strict like the override around it, so a misspelt colour under `dark` is an error, where a
 * preset accepts any key there.
 */
const ThemeDarkOverrideSchema = z.strictObject(colorFields)

/**
 * `{}` is refused by the first refinement. The second ties two fields together: mode 'scenic'
 * needs a non-empty `backgroundImage`, and the issue is placed on that field.
 */
const ThemeOverrideSchema = z
  .strictObject({ ...colorFields, ...sceneFields, dark: ThemeDarkOverrideSchema.optional() })
  .refine((theme) => Object.keys(theme).length > 0, {
    message: 'Theme override must include at least one supported field',
  })
  .refine((theme) => theme.mode !== 'scenic' || !!theme.backgroundImage, {
    path: ['backgroundImage'],
    message: 'backgroundImage is required when mode is scenic',
  })

export function validateThemeContent(text: string, displayFile = 'theme.json'): ValidationResult {
  return checkJsonText(text, displayFile, PresetThemeSchema)
}

export function validateThemeOverrideContent(text: string, displayFile = 'theme.json'): ValidationResult {
  return checkJsonText(text, displayFile, ThemeOverrideSchema)
}

export function isValidThemeFile(path: string): boolean {
  // A file that can't be read counts as invalid here, while isValidPermissionsFile lets the read
  // error through.
  try {
    return validateThemeContent(readFileSync(path, 'utf8')).valid
  } catch {
    return false
  }
}
