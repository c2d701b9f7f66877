const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']
const PRIVATE_ADDRESS = /^(0|10|127|172\.(1[6-9]|2\d|3[01])|192\.168|169\.254)\./

export type UrlSafety = { safe: true } | { safe: false; reason: string }

/** Whether an address that a server handed out may be fetched: it must not lead into the user's own network. */
export function isUrlSafeToFetch(text: string): UrlSafety {
  if (!URL.canParse(text)) return { safe: false, reason: 'Invalid URL' }
  const { protocol, hostname } = new URL(text)
  if (protocol !== 'https:') return { safe: false, reason: 'URL must use HTTPS' }
  if (LOOPBACK_HOSTS.includes(hostname)) return { safe: false, reason: 'Localhost not allowed' }
  const isAddress = /^\d+(\.\d+){3}$/.test(hostname)
  if (isAddress && PRIVATE_ADDRESS.test(hostname)) {
    return { safe: false, reason: 'Private IP range not allowed' }
  }
  return { safe: true }
}
