/*
 * Turns whatever a failed call or a closed socket hands over into one short text for logs and
 * error messages. The value is first reduced to a description with credentials blanked out, which
 * then goes through the log sanitizer with a limit of 200. A disconnect reason takes the same
 * path, unless it has the shape of a frame with headers.
 */
import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { sanitizeLogText } from '../text/sanitize-text'

const SENSITIVE_ERROR_FIELDS = /^(secret|token|access_token|aes_?key|authorization|password|ticket)$/i
/**
 * The first two groups keep the name and the separator, so "token: abc, x" becomes "token:
 * [REDACTED], x".
 */
const CREDENTIAL =
  /\b((?:access_?)?token|secret|aes_?key|password|ticket|authorization)(["']?\s*[:=]\s*["']?)[^\s"',;&}]+/gi

const redactSensitiveErrorText = (text: string) => text.replace(CREDENTIAL, '$1$2[REDACTED]')

/** What the platform's library failed with: errors, answers of the platform, or how a socket was closed. */
function describeSdkError(error: unknown): string {
  if (error instanceof Error) return redactSensitiveErrorText(error.message)
  if (!isRecord(error)) return redactSensitiveErrorText(errorText(error))
  const { errcode, errmsg, code, reason, wasClean } = error
  const refusal = typeof errcode === 'number' ? errcode : undefined
  const message = typeof errmsg === 'string' ? errmsg : undefined
  // One of the two is enough: an errcode of 45009 alone gives "errcode=45009 errmsg=none".
  if (refusal !== undefined || message !== undefined)
    return redactSensitiveErrorText(`errcode=${refusal ?? 'none'} errmsg=${message ?? 'none'}`)
  const closing = [
    typeof code === 'number' && `code=${code}`,
    typeof reason === 'string' && `reason=${redactSensitiveErrorText(reason)}`,
    typeof wasClean === 'boolean' && `wasClean=${wasClean}`,
  ].filter(Boolean)
  if (closing.length > 0) return closing.join(' ')
  try {
    // The replacer sees the keys at every depth. A cycle or a bigint makes this throw, hence the
    // catch.
    return JSON.stringify(error, (key, value: unknown) =>
      SENSITIVE_ERROR_FIELDS.test(key) ? '[REDACTED]' : value,
    )
  } catch {
    return errorText(error)
  }
}

export function formatSdkError(error: unknown): string {
  return sanitizeLogText(describeSdkError(error), 200)
}

/** Reads on after "WebSocket". The platform takes a connection away when the bot opens another. */
export function formatDisconnectReason(reason: unknown): string {
  const isEvent = isRecord(reason) && isRecord(reason.headers)
  return `closed (${isEvent ? 'another connection took over' : formatSdkError(reason)})`
}
