import type { NetworkProxySettings } from '@lumet/shared/config/config-types'

/**
 * Everybody on the machine can read a program's arguments, and the browser takes no login there: it would leave out the
 * proxy. Where that wants one, it asks.
 */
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
