import { existsSync, readdirSync } from 'node:fs'
import type * as z from 'zod'
import { safeJsonParse } from '../../utils/json-files'
import { readRegularFileSync } from '../../utils/regular-files'
import { errorIssue, resultOfIssues, schemaErrorToIssues } from './validation-result'
import type { ValidationIssue, ValidationResult } from './validation-types'

export function reasonOf(error: unknown): string {
  return (error instanceof Error && error.message) || 'Unknown error'
}

/** `rules` see the value only when it fits the schema. */
export function checkValue<T>(
  value: unknown,
  file: string,
  schema: z.ZodType<T>,
  rules: (value: T) => ValidationIssue[] = () => [],
): ValidationResult {
  const parsed = schema.safeParse(value)
  return resultOfIssues(parsed.success ? rules(parsed.data) : schemaErrorToIssues(parsed.error, file))
}

export function checkJsonText<T>(
  text: string,
  file: string,
  schema: z.ZodType<T>,
  rules?: (value: T) => ValidationIssue[],
): ValidationResult {
  let value: unknown
  try {
    value = safeJsonParse(text)
  } catch (error) {
    return resultOfIssues([errorIssue(file, '', `Invalid JSON: ${reasonOf(error)}`)])
  }
  return checkValue(value, file, schema, rules)
}

/** `missing` is what the result holds when there is no such file. */
export function checkFile(
  path: string,
  file: string,
  missing: ValidationIssue,
  checkText: (text: string) => ValidationResult,
  readFailure = 'Cannot read file',
): ValidationResult {
  if (!existsSync(path)) return resultOfIssues([missing])
  let text: string
  try {
    text = readRegularFileSync(path).toString()
  } catch (error) {
    return resultOfIssues([errorIssue(file, '', `${readFailure}: ${reasonOf(error)}`)])
  }
  return checkText(text)
}

/** Raises when the folder can't be listed: a check must not take that for an empty one. */
export function listFolderNames(path: string): string[] {
  return readdirSync(path, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name)
}

/** The value of every id that stands in the list a second time, and where. */
export function findRepeats<T>(
  items: readonly T[],
  idOf: (item: T) => string,
): { id: string; index: number }[] {
  const seen = new Set<string>()
  return items.flatMap((item, index) => {
    const id = idOf(item)
    if (seen.has(id)) return [{ id, index }]
    seen.add(id)
    return []
  })
}
