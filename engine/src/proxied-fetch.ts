import { EnvHttpProxyAgent, fetch } from 'undici'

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

export const proxiedFetch = ((url: string | URL, init?: object) =>
  fetch(url, { ...init, dispatcher: getProxyAgent() })) as unknown as typeof globalThis.fetch
