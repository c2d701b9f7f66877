import { Agent, EnvHttpProxyAgent, fetch, Pool } from 'undici'

const LOCAL_HOSTS = 'localhost,127.0.0.1,::1'

/** A model may think for long before it says a word. Whoever wants an earlier end, brings a signal. */
const QUIET_MS = 30 * 60_000
const PATIENCE = { headersTimeout: QUIET_MS, bodyTimeout: QUIET_MS }

/** Many proxies make tunnels for encrypted connections only. */
const PLAINLY = {
  proxyTunnel: false,
  factory: (origin: string | URL, options: object) => new Pool(origin, { ...options, ...PATIENCE }),
}

const direct = new Agent(PATIENCE)
let current: { proxy: string; agent: EnvHttpProxyAgent } | undefined

/** The variables may change while the engine runs. */
function getAgent(): Agent | EnvHttpProxyAgent {
  const { env } = process
  const httpProxy = env.http_proxy || env.HTTP_PROXY
  const httpsProxy = env.https_proxy || env.HTTPS_PROXY
  if (!(httpProxy || httpsProxy)) return direct
  const excluded = (env.no_proxy || env.NO_PROXY) ?? ''
  const proxy = [httpProxy, httpsProxy, excluded].join()
  if (current?.proxy !== proxy) {
    // Requests under way still end on the earlier one.
    current?.agent.close().catch(() => {})
    // The app's own servers listen on this machine, where no proxy could reach them.
    const noProxy = excluded === '*' ? excluded : [excluded, LOCAL_HOSTS].filter(Boolean).join(',')
    current = { proxy, agent: new EnvHttpProxyAgent({ noProxy, ...PATIENCE, ...PLAINLY }) }
  }
  return current.agent
}

export const proxiedFetch = ((url: string | URL, init?: object) =>
  fetch(url, { ...init, dispatcher: getAgent() })) as unknown as typeof globalThis.fetch
