/**
 * Holds the shape of validation findings and turns them into the text that the agent reads. Errors
 * alone decide between passed and failed; warnings are listed below either verdict.
 */
export interface ReportIssue {
  path: string
  message: string
  suggestion?: string
}

export interface Findings {
  errors: ReportIssue[]
  warnings: ReportIssue[]
}

/** What the agent reads of a check. */
export function formatFindings({ errors, warnings }: Findings): string {
  const lines = [errors.length === 0 ? '✓ Validation passed' : '✗ Validation failed']
  const toLine = ({ path, message }: ReportIssue) => `  - ${path}: ${message}`
  if (errors.length > 0) {
    lines.push('', 'Errors:')
    for (const issue of errors) {
      // The suggestion gets an indented line of its own below its error.
      lines.push(toLine(issue), ...(issue.suggestion ? [`    → ${issue.suggestion}`] : []))
    }
  }
  if (warnings.length > 0) lines.push('', 'Warnings:', ...warnings.map(toLine))
  return lines.join('\n')
}
