import { parseExactJson } from '@lumet/core/exact-json'

/** A text that holds a list or a record itself gives that, so that it can be looked into. */
export function lookIntoText(value: unknown): unknown {
  if (typeof value !== 'string') return value
  const text = value.trim()
  const isContainer =
    (text.startsWith('{') && text.endsWith('}')) || (text.startsWith('[') && text.endsWith(']'))
  if (!isContainer) return value
  try {
    return parseExactJson(text)
  } catch {
    return value
  }
}
