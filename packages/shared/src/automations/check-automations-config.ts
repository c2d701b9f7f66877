/*
 * Checks content in two stages: first its shape, by the schema, then the matchers' meaning, which
 * needs the parsed data and so waits for the first to succeed.
 */
import { resultOfIssues, schemaErrorToIssues } from '../config/validation/validation-result'
import { AutomationsConfigSchema, type AutomationsConfig } from './automations-schema'
import { runMatcherSemanticValidations } from './matcher-checks'

export interface AutomationsConfigCheck {
  valid: boolean
  errors: string[]
  config?: AutomationsConfig
}

/** For whoever is about to use the automations: the configuration, or why there is none. */
export function validateAutomationsConfig(content: unknown): AutomationsConfigCheck {
  const parsed = AutomationsConfigSchema.safeParse(content)
  const issues = parsed.success
    ? resultOfIssues(runMatcherSemanticValidations(parsed.data, '')).errors
    : schemaErrorToIssues(parsed.error, '')
  // One error withholds the whole configuration; loadAutomations then calls this again with each
  // matcher by itself.
  if (parsed.success && issues.length === 0) return { valid: true, errors: [], config: parsed.data }
  return { valid: false, errors: issues.map(({ path, message }) => (path ? `${path}: ${message}` : message)) }
}
