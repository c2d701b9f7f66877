/*
 * Checks the app's `preferences.json`, where little is required: a missing file, name or timezone
 * leads to a warning, and only a value of the wrong type or range breaks the schema.
 */
import { join } from 'node:path'
import * as z from 'zod'
import { getConfigDir } from '../user-folder'
import { checkFile, checkJsonText } from './check-file'
import { warningIssue } from './validation-result'
import type { ValidationIssue, ValidationResult } from './validation-types'

const FILE = 'preferences.json'

const LocationSchema = z.object({
  city: z.string().optional(),
  region: z.string().optional(),
  country: z.string().optional(),
})

/**
 * Every field is optional, so `{}` satisfies the schema and gets its two warnings from
 * missingFieldIssues. `updatedAt` may be 0 but not negative or fractional.
 */
const UserPreferencesSchema = z.object({
  name: z.string().optional(),
  timezone: z.string().optional(),
  location: LocationSchema.optional(),
  language: z.string().optional(),
  notes: z.string().optional(),
  updatedAt: z.int().nonnegative().optional(),
})

export function validatePreferences(): ValidationResult {
  return checkFile(
    join(getConfigDir(), FILE),
    FILE,
    warningIssue(FILE, '', 'Preferences file does not exist (using defaults)'),
    (text) => checkJsonText(text, FILE, UserPreferencesSchema, missingFieldIssues),
    'Invalid JSON',
  )
}

function missingFieldIssues(preferences: z.infer<typeof UserPreferencesSchema>): ValidationIssue[] {
  const issues: ValidationIssue[] = []
  // Tests for a falsy value, so an empty name counts as not set, just like a missing one. The
  // timezone is treated the same way.
  if (!preferences.name) {
    issues.push(
      warningIssue(FILE, 'name', 'User name is not set', 'Setting a name helps personalize agent responses'),
    )
  }
  if (!preferences.timezone) {
    issues.push(
      warningIssue(
        FILE,
        'timezone',
        'Timezone is not set',
        'Setting timezone helps with date/time formatting',
      ),
    )
  }
  return issues
}
