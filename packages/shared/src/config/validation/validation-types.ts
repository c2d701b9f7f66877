export interface ValidationIssue {
  /** Display path with forward slashes, relative to the folder that the file lives in. */
  file: string
  path: string
  message: string
  severity: 'error' | 'warning'
  suggestion?: string
}

export interface ValidationResult {
  valid: boolean
  errors: ValidationIssue[]
  warnings: ValidationIssue[]
}
