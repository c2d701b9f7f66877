const MAX_LENGTH = 200

/** What the speech service says, fit to be shown and logged: it may quote the key. */
export function sanitizeResponseDetails(text: string, apiKey?: string): string {
  let safe = text.replace(/Bearer\s+\S+/gi, 'Bearer [REDACTED]')
  if (apiKey) safe = safe.replaceAll(apiKey, '[REDACTED]')
  return safe.length > MAX_LENGTH ? `${safe.slice(0, MAX_LENGTH)}...` : safe
}
