/*
 * Picks the sentence for a failed check, from the most specific to the most general: the error's
 * own text, the wording for local programs, the table by type, then a common fallback.
 */
import type { McpValidationResult } from './mcp-validation-result'

/**
 * Types without an entry, such as `unknown`, get the fallback.
 */
const MESSAGES: Partial<Record<NonNullable<McpValidationResult['errorType']>, string>> = {
  failed: 'Server unreachable - check the URL and your network.',
  'needs-auth': 'Authentication expired or was revoked.',
  pending: 'Connection is still pending - try again.',
  'invalid-schema': 'Server has tools with invalid property names.',
}

/** What a failed test says to the user. */
export function getValidationErrorMessage(
  { error, errorType = 'unknown' }: Pick<McpValidationResult, 'error' | 'errorType'>,
  { transport }: { transport?: string } = {},
): string {
  if (error) return error
  // A local program has no URL to check, so the table's advice would mislead.
  if (errorType === 'failed' && transport === 'stdio') {
    return 'Server process not running or failed to start.'
  }
  return MESSAGES[errorType] ?? 'Connection failed - check source configuration.'
}
