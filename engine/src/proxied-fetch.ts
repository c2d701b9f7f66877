import { EnvHttpProxyAgent, fetch } from 'undici'

const LOCAL_HOSTS = 'localhost,127.0.0.1,::1'

let current: { proxy: string; agent: EnvHttpProxyAgent } | undefined

/** The variables may change while the engine runs. */
function getProxyAgent(): EnvHttpProxyAgent | undefined {
  const { env } = process
  const httpProxy = env.http_proxy || env.HTTP_PROXY
  const httpsProxy = env.https_proxy || env.HTTPS_PROXY
  if (!(httpProxy || httpsProxy)) return undefined
  const excluded = (env.no_proxy || env.NO_PROXY) ?? ''
  const proxy = [httpProxy, httpsProxy, excluded].join()
  if (current?.proxy !== proxy) {
    // Requests under way still end on the earlier one.
    current?.agent.close().catch(() => {})
    // The app's own servers listen on this machine, where no proxy could reach them.
    const noProxy = excluded === '*' ? excluded : [excluded, LOCAL_HOSTS].filter(Boolean).join(',')
    current = { proxy, agent: new EnvHttpProxyAgent({ noProxy }) }
  }
  return current.agent
}

export const proxiedFetch = ((url: string | URL, init?: object) =>
  fetch(url, { ...init, dispatcher: getProxyAgent() })) as unknown as typeof globalThis.fetch
