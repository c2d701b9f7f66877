import { Agent, setGlobalDispatcher, type Dispatcher } from 'undici'
import { getNetworkProxySettings, setNetworkProxySettings } from '@lumet/shared/config/app-settings'
import type { NetworkProxySettings } from '@lumet/shared/config/config-types'
import type { Shell } from '../../shell/shell-types'
import { mainLog } from '../main-log'
import { ProtocolProxyDispatcher } from './proxy-dispatcher'

let installed: Dispatcher | undefined

/** Without windows there is none. */
type BrowserProxy = Pick<Shell, 'setProxy'> | undefined

/** At the start: an address that is no good leaves the app without a proxy rather than without a window. */
export async function applyConfiguredProxySettings(shell?: BrowserProxy): Promise<void> {
  const settings = getNetworkProxySettings() ?? { enabled: false }
  try {
    await applyProxySettings(shell, settings, createDispatcher(settings))
  } catch (error) {
    mainLog.error('[proxy] The stored settings can not be used, going direct:', error)
    await applyProxySettings(shell, { enabled: false }, new Agent())
  }
}

/** Stores nothing when an address is refused. */
export async function updateConfiguredProxySettings(
  shell: Shell,
  settings: NetworkProxySettings,
): Promise<void> {
  const dispatcher = createDispatcher(settings)
  setNetworkProxySettings(settings)
  await applyProxySettings(shell, getNetworkProxySettings() ?? { enabled: false }, dispatcher)
}

function createDispatcher(settings: NetworkProxySettings): Dispatcher {
  const { enabled, httpProxy, httpsProxy } = settings
  return enabled && (httpProxy || httpsProxy) ? new ProtocolProxyDispatcher(settings) : new Agent()
}

async function applyProxySettings(
  shell: BrowserProxy,
  settings: NetworkProxySettings,
  dispatcher: Dispatcher,
): Promise<void> {
  const { enabled, httpProxy, httpsProxy, noProxy } = settings
  // The addresses may hold passwords.
  mainLog.info('[proxy] Applying proxy settings:', {
    enabled,
    hasHttpProxy: Boolean(httpProxy),
    hasHttpsProxy: Boolean(httpsProxy),
    hasNoProxy: Boolean(noProxy),
  })
  setGlobalDispatcher(dispatcher)
  // Requests under way still end on the earlier one.
  installed?.close().catch(() => {})
  installed = dispatcher
  await shell?.setProxy(settings)
}
