import { Agent, Dispatcher, ProxyAgent } from 'undici'
import type { NetworkProxySettings } from '@lumet/shared/config/config-types'
import { parseNoProxyRules, shouldBypassProxy, type NoProxyRule } from './no-proxy-rules'

export { Agent, setGlobalDispatcher } from 'undici'

/** As agents and the browser have it: on this machine, a proxy elsewhere would reach other programs, and read keys. */
const LOCAL_HOSTS = 'localhost,127.0.0.1,[::1]'

/** Sends each request through the proxy that the settings name for it, or directly. */
export class ProtocolProxyDispatcher extends Dispatcher {
  readonly #direct = new Agent()
  readonly #http?: ProxyAgent
  readonly #https?: ProxyAgent
  readonly #rules: NoProxyRule[]

  /** Fails for an address that is none of a proxy. */
  constructor({ httpProxy, httpsProxy, noProxy }: Omit<NetworkProxySettings, 'enabled'>) {
    super()
    // Many proxies make tunnels for encrypted connections only.
    const open = (uri: string) => new ProxyAgent({ uri, proxyTunnel: false })
    this.#http = httpProxy ? open(httpProxy) : undefined
    this.#https = httpsProxy ? open(httpsProxy) : undefined
    this.#rules = parseNoProxyRules(`${LOCAL_HOSTS},${noProxy ?? ''}`)
  }

  override dispatch(options: Dispatcher.DispatchOptions, handler: Dispatcher.DispatchHandler): boolean {
    return this.#choose(options.origin?.toString()).dispatch(options, handler)
  }

  /** Requests under way still end. */
  override async close(): Promise<void> {
    await Promise.all([this.#direct.close(), this.#http?.close(), this.#https?.close()])
  }

  #choose(origin: string | undefined): Dispatcher {
    if (origin && shouldBypassProxy(origin, this.#rules)) return this.#direct
    const proxy = origin?.startsWith('https:') ? (this.#https ?? this.#http) : this.#http
    return proxy ?? this.#direct
  }
}
