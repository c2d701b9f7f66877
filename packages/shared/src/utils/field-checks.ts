import { isRecord } from '@lumet/core/is-record'

// For records from files, other programs and other machines, whose types nobody has checked.

export type FieldCheck = (value: unknown) => boolean

export const isText = (value: unknown): value is string => typeof value === 'string'
export const isNumber = (value: unknown): value is number => Number.isFinite(value)
export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean'
export const isListOf =
  (check: FieldCheck): FieldCheck =>
  (value) =>
    Array.isArray(value) && value.every(check)
export const isTextList = isListOf(isText) as (value: unknown) => value is string[]

/** A record whose fields are as the checks say; it may have others. */
export const isRecordOf = (checks: Record<string, FieldCheck>): FieldCheck => {
  const entries = Object.entries(checks)
  return (value) => isRecord(value) && entries.every(([field, check]) => check(value[field]))
}

export const orNone =
  (check: FieldCheck): FieldCheck =>
  (value) =>
    value === undefined || check(value)

/** Drops, in place, what is of another type than its readers expect: a single one could keep a whole page from showing. */
export function dropOddFields(record: object, checks: Partial<Record<string, FieldCheck>>): void {
  const fields = record as Record<string, unknown>
  for (const field in fields) if (checks[field]?.(fields[field]) === false) delete fields[field]
}
