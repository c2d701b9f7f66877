import { isSecretName } from './secret-names'

/** A value as it stands in a line of text. */
export function formatLogValue(value: unknown): string {
  if (value instanceof Error) return showControls(formatError(value))
  return showControls(value === null || typeof value !== 'object' ? String(value) : toLogJson(value))
}

/** Names and answers come from anywhere, and a terminal would obey what they hold. */
export function showControls(text: string): string {
  return text.replace(
    /[\u0000-\u0008\u000B-\u001F\u007F-\u009F]/g,
    (mark) => `\\x${mark.charCodeAt(0).toString(16).padStart(2, '0')}`,
  )
}

/** Compact JSON of any value, never raising, and without the texts of fields that are named like secrets. */
export function toLogJson(value: unknown): string {
  try {
    return JSON.stringify(value, writable) ?? 'null'
  } catch {
    return stringifyWithoutRepeats(value)
  }
}

/** An error's further fields stay out: those of a failed request often hold its headers, and with them a token. */
function formatError(error: Error, depth = 0): string {
  const text = error.stack ?? `${error.name}: ${error.message}`
  return error.cause instanceof Error && depth < 3
    ? `${text}\ncaused by ${formatError(error.cause, depth + 1)}`
    : text
}

function stringifyWithoutRepeats(value: unknown): string {
  const seen = new Set<unknown>()
  try {
    return JSON.stringify(value, (key, inner: unknown) => {
      if (typeof inner === 'object' && inner !== null) {
        if (seen.has(inner)) return '[Circular]'
        seen.add(inner)
      }
      return writable(key, inner)
    })
  } catch {
    // A log line must never break the work that it reports on.
    return '"[unwritable]"'
  }
}

function writable(name: string, value: unknown): unknown {
  if (typeof value === 'string') return value && isSecretName(name) ? '[REDACTED]' : value
  if (typeof value === 'bigint') return String(value)
  return value instanceof Error ? formatError(value) : value
}
