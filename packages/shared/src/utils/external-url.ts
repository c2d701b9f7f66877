/** Addresses of this scheme lead into the app. */
export const DEEP_LINK_SCHEME = 'rozavuvorar'

export type ExternalUrlClass =
  { kind: 'dangerous'; reason: string } | { kind: 'internal-deeplink' } | { kind: 'safe-external' }

/** These could run code or read files in the name of the user. */
const BLOCKED_SCHEMES = new Set(['javascript:', 'data:', 'vbscript:', 'blob:', 'file:'])

/** Says what kind of address the system is about to be asked to open. */
export function classifyExternalUrl(value: unknown): ExternalUrlClass {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) return { kind: 'dangerous', reason: 'empty URL' }
  if (!URL.canParse(text)) return { kind: 'dangerous', reason: 'malformed URL' }
  const { protocol } = new URL(text)
  if (BLOCKED_SCHEMES.has(protocol)) return { kind: 'dangerous', reason: `blocked scheme "${protocol}"` }
  return { kind: protocol === `${DEEP_LINK_SCHEME}:` ? 'internal-deeplink' : 'safe-external' }
}

export function isSafeExternalUrl(value: unknown): boolean {
  return classifyExternalUrl(value).kind === 'safe-external'
}
