import { errorText } from '@lumet/core/error-text'
import { sanitizeLogText } from './sanitize-text'

/** One line of the log about one channel. Whatever comes from outside must have been made safe. */
export function logChannel(channel: { name: string }, text: string): void {
  console.error(`[${channel.name}] ${text}`)
}

/** What went wrong, in one line. */
export function errorLine(error: unknown, limit = 500): string {
  return sanitizeLogText(errorText(error), limit)
}

/** An id as it stands in the log. */
export function logId(id: string | undefined): string {
  return sanitizeLogText(id ?? 'unknown', 64)
}
