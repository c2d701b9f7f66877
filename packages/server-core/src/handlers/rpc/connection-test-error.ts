/**
 * Turns a failed connection test's message into a sentence for the user. The first pattern that
 * fits wins, so a 404 naming a model has to stand before the plain 404.
 */
const TEXTS: [pattern: RegExp, text: string][] = [
  [
    /econnrefused|enotfound|fetch failed/,
    'Cannot connect to API server. Check the URL and ensure the server is running.',
  ],
  [/no api key found for/, 'Orvan Code is not configured correctly.'],
  [/401|unauthorized|authentication/, 'Invalid API key'],
  [/404.*model|model.*404/s, 'Model not found. Check the model name and try again.'],
  [/404/, 'API endpoint not found. Check the URL.'],
  [/429|rate limit/, 'Rate limit exceeded. Please try again.'],
  [/403/, 'API key does not have permission to access this resource'],
]

/** What the user reads of a failed test of a connection. */
export function parseTestConnectionError(message: string): string {
  const lowered = message.toLowerCase()
  // An unmatched message keeps its original case and is cut to 300 characters.
  return TEXTS.find(([pattern]) => pattern.test(lowered))?.[1] ?? message.slice(0, 300)
}
