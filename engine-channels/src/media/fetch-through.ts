import { fetch as fetchByUndici, ProxyAgent } from 'undici'

export type Fetch = typeof fetch

/** Node's own `fetch`, or one whose every request takes the way through the proxy. */
export function fetchThrough(proxy: string | undefined): Fetch {
  if (!proxy) return fetch
  const dispatcher = new ProxyAgent(proxy)
  return ((url: string, options: object) =>
    fetchByUndici(url, { ...options, dispatcher })) as unknown as Fetch
}
