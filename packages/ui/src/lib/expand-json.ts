import { ExactNumber, parseExactJson } from '@lumet/core/exact-json'

/** Parses strings that hold JSON themselves, at any depth, so that they can be looked into. */
export function expandJson(value: unknown): unknown {
  if (typeof value === 'string') {
    const text = value.trim()
    const isContainer =
      (text.startsWith('{') && text.endsWith('}')) || (text.startsWith('[') && text.endsWith(']'))
    if (!isContainer) return value
    try {
      return expandJson(parseExactJson(text))
    } catch {
      return value
    }
  }
  if (Array.isArray(value)) return value.map(expandJson)
  if (value === null || typeof value !== 'object' || value instanceof ExactNumber) return value
  return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, expandJson(each)]))
}
