import { EnvHttpProxyAgent, fetch as undiciFetch } from 'undici'

const LOCAL_HOSTS = 'localhost,127.0.0.1,::1'

let proxyAgent: EnvHttpProxyAgent | undefined

function getProxyAgent(): EnvHttpProxyAgent | undefined {
  const { env } = process
  if (!(env.http_proxy || env.HTTP_PROXY || env.https_proxy || env.HTTPS_PROXY)) return undefined
  if (!proxyAgent) {
    const excluded = env.no_proxy ?? env.NO_PROXY ?? ''
    // The app's own servers listen on this machine, where no proxy could reach them.
    const noProxy = excluded === '*' ? excluded : [excluded, LOCAL_HOSTS].filter(Boolean).join(',')
    proxyAgent = new EnvHttpProxyAgent({ noProxy })
  }
  return proxyAgent
}

/** Node's own `fetch` ignores the proxy variables; this one follows them. */
export const fetchUrl = ((url: string | URL, init?: object) =>
  undiciFetch(url, { ...init, dispatcher: getProxyAgent() })) as unknown as typeof globalThis.fetch

/** A failed fetch says only "fetch failed"; what went wrong stands in its causes. */
export function describeFetchError(error: unknown): string {
  let innermost = error
  while (innermost instanceof Error && innermost.cause instanceof Error) innermost = innermost.cause
  if (!(innermost instanceof Error)) return String(innermost)
  const code = (innermost as NodeJS.ErrnoException).code
  return innermost.message || code || innermost.name
}
