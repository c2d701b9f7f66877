/*
 * Builds, combines and prints the findings of the config validators. Single findings are made as
 * errors or warnings, and a list of them is split by severity into a result. Merging flattens
 * several results and splits them again, so validity is worked out from the errors and not copied.
 * The printed form is Markdown.
 */
import type { ValidationIssue, ValidationResult } from './validation-types'

export function errorIssue(
  file: string,
  path: string,
  message: string,
  suggestion?: string,
): ValidationIssue {
  // A missing or empty suggestion leaves the key out instead of setting it to undefined.
  return { file, path, message, severity: 'error', ...(suggestion && { suggestion }) }
}

export function warningIssue(
  file: string,
  path: string,
  message: string,
  suggestion?: string,
): ValidationIssue {
  return { file, path, message, severity: 'warning', ...(suggestion && { suggestion }) }
}

/** Only errors make a result invalid. */
export function resultOfIssues(issues: ValidationIssue[]): ValidationResult {
  const errors = issues.filter((issue) => issue.severity === 'error')
  return {
    valid: errors.length === 0,
    errors,
    warnings: issues.filter((issue) => issue.severity === 'warning'),
  }
}

export function mergeResults(results: ValidationResult[]): ValidationResult {
  return resultOfIssues(results.flatMap((result) => [...result.errors, ...result.warnings]))
}

export function schemaErrorToIssues(
  failure: { issues: readonly { path: readonly PropertyKey[]; message: string }[] },
  file: string,
): ValidationIssue[] {
  // A path of ['statuses', 0, 'color'] becomes 'statuses.0.color', and an empty one 'root'. String
  // is applied first because join throws on a symbol.
  return failure.issues.map((issue) =>
    errorIssue(file, issue.path.map(String).join('.') || 'root', issue.message),
  )
}

export function formatValidationResult(result: ValidationResult): string {
  if (result.valid && result.warnings.length === 0) return 'All configuration files are valid.'
  const lines = [result.valid ? 'Configuration is valid with warnings:' : 'Configuration has errors:', '']
  // The empty last entry puts a blank line before the warnings; without warnings the text ends in
  // a line break.
  if (result.errors.length > 0) lines.push('**Errors:**', ...result.errors.flatMap(issueLines), '')
  if (result.warnings.length > 0) lines.push('**Warnings:**', ...result.warnings.flatMap(issueLines))
  return lines.join('\n')
}

function issueLines(issue: ValidationIssue): string[] {
  const line = `- \`${issue.file}\` at \`${issue.path}\`: ${issue.message}`
  return issue.suggestion ? [line, `  → ${issue.suggestion}`] : [line]
}
