import type { NetworkProxySettings } from '@lumet/shared/config/config-types'

/** Everybody on the machine can read a program's arguments, and with a login there the browser would use no proxy. */
const withoutLogin = (address = '') => address.replace(/\/\/[^/]*@/, '//')

/** The browser's flags for the proxy settings. Local addresses never go through a proxy. */
export function proxyFlags(settings: NetworkProxySettings | undefined): string[] {
  if (!settings) return []
  const { enabled, noProxy } = settings
  const [httpProxy, httpsProxy] = [settings.httpProxy, settings.httpsProxy].map(withoutLogin)
  const servers = [httpsProxy && `https=${httpsProxy}`, httpProxy && `http=${httpProxy}`].filter(Boolean)
  if (!enabled || servers.length === 0) return ['--no-proxy-server']
  const direct = (noProxy ?? '')
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean)
  return [
    `--proxy-server=${servers.join(';')}`,
    ...(direct.length > 0 ? [`--proxy-bypass-list=${direct.join(',')}`] : []),
  ]
}

/** Answers a pane when the proxy wants the login that the flags leave out. One that it refuses is not given again. */
export function createProxyLogin(getSettings: () => NetworkProxySettings | undefined) {
  /** By request. Other settings begin another browser, which counts its requests anew. */
  const tried = new Map<string, NetworkProxySettings | undefined>()
  return (origin: string, requestId: string): { username: string; password: string } | undefined => {
    const settings = getSettings()
    const { httpProxy = '', httpsProxy = '' } = settings ?? {}
    const addresses = [httpProxy, httpsProxy].filter((address) => URL.canParse(address))
    const proxy = addresses.map((address) => new URL(address)).find((url) => url.origin === origin)
    if (!proxy?.username || tried.get(requestId) === settings) return undefined
    tried.set(requestId, settings)
    return { username: decodeURIComponent(proxy.username), password: decodeURIComponent(proxy.password) }
  }
}
