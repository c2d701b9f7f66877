/** What was thrown, as text: an error's message, or the value itself. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

/** With its cause, where the HTTP client says why nothing could be fetched. */
export function errorTextWithCause(error: unknown): string {
  const cause = error instanceof Error && error.cause instanceof Error ? error.cause.message : ''
  const text = errorText(error)
  return cause && !text.includes(cause) ? `${text} (${cause})` : text
}
