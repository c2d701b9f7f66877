import type { LabelValueType } from './label-types'

/** Stands between a label's id and its value in a session's label entry: `priority::3`. */
const VALUE_SEPARATOR = '::'

const DECIMAL_NUMBER_REGEX = /^-?\d+(\.\d+)?$/
const ISO_DATE_REGEX = /^\d{4}-\d{2}-\d{2}$/
const ISO_DATETIME_REGEX = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}$/

export type LabelValue = string | number | Date

export interface ParsedLabelEntry {
  id: string
  rawValue?: string
  value?: LabelValue
}

export function parseLabelEntry(entry: string): ParsedLabelEntry {
  const separator = entry.indexOf(VALUE_SEPARATOR)
  if (separator < 0) return { id: entry }
  const rawValue = entry.slice(separator + VALUE_SEPARATOR.length)
  return { id: entry.slice(0, separator), rawValue, value: inferTypedValue(rawValue) }
}

export function extractLabelId(entry: string): string {
  return parseLabelEntry(entry).id
}

export function formatLabelEntry(id: string, value?: LabelValue): string {
  return value === undefined ? id : `${id}${VALUE_SEPARATOR}${formatValue(value)}`
}

function formatValue(value: LabelValue): string {
  if (typeof value === 'string') return value
  if (typeof value === 'number') return plainNumberText(value)
  const [date, time] = value.toISOString().split('T') as [string, string]
  const minute = time.slice(0, 5)
  return minute === '00:00' ? date : `${date}T${minute}`
}

/** The shortest text that reads back to the same number; whole numbers without an exponent. */
export function plainNumberText(value: number): string {
  return Number.isInteger(value) ? BigInt(value).toString() : String(value)
}

export function validateLabelValue(rawValue: string, valueType: LabelValueType): boolean {
  switch (valueType) {
    case 'string':
      return true
    case 'number':
      return DECIMAL_NUMBER_REGEX.test(rawValue)
    case 'date':
      return (readMinute(rawValue) ?? readDay(rawValue)) !== undefined
    default:
      return false
  }
}

/** Reads a value by its form alone, whatever type its label has. */
function inferTypedValue(raw: string): LabelValue {
  const date = readMinute(raw) ?? readDay(raw)
  if (date) return date
  return DECIMAL_NUMBER_REGEX.test(raw) ? Number(raw) : raw
}

function readMinute(raw: string): Date | undefined {
  return ISO_DATETIME_REGEX.test(raw) ? validDate(`${raw}:00Z`) : undefined
}

function readDay(raw: string): Date | undefined {
  const date = ISO_DATE_REGEX.test(raw) ? validDate(`${raw}T00:00:00Z`) : undefined
  // The parser carries 30 February over into March.
  return date?.toISOString().startsWith(raw) ? date : undefined
}

function validDate(text: string): Date | undefined {
  const date = new Date(text)
  return Number.isNaN(date.getTime()) ? undefined : date
}

const SHORT_DATE = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  // The stored text names a day in UTC; any other zone could show its neighbour.
  timeZone: 'UTC',
})

export function formatDisplayValue(rawValue: string, valueType?: LabelValueType): string {
  if (valueType !== 'date') return rawValue
  const date = validDate(rawValue.includes('T') ? `${rawValue}:00Z` : `${rawValue}T00:00:00Z`)
  return date ? SHORT_DATE.format(date) : rawValue
}
