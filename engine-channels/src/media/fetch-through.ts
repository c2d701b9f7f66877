import { EnvHttpProxyAgent, fetch as fetchByUndici } from 'undici'

export type Fetch = typeof fetch

/** Node's own `fetch`, or one that takes the way through the proxy; but never to this machine itself. */
export function fetchThrough(proxy: string | undefined): Fetch {
  if (!proxy) return fetch
  const { no_proxy, NO_PROXY } = process.env
  const noProxy = [no_proxy ?? NO_PROXY, 'localhost,127.0.0.1,::1'].filter(Boolean).join(',')
  const dispatcher = new EnvHttpProxyAgent({ httpProxy: proxy, httpsProxy: proxy, noProxy })
  return ((url: string, options: object) =>
    fetchByUndici(url, { ...options, dispatcher })) as unknown as Fetch
}
