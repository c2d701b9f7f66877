/** What the server says of a source that it can't ask yet. */
const NEEDS_AUTHENTICATION = 'Source requires authentication'

/** The error, or in its place what the user can do about it. */
export function explainSourceError(error: string, hint: string): string {
  return error === NEEDS_AUTHENTICATION ? hint : error
}
