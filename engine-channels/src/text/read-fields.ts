import { isRecord } from '@lumet/core/is-record'

/** For what a platform sends: its fields, or none when it is no record. */
export const fieldsOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

/** Empty for whatever is no text. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
