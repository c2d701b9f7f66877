import type { Dispatcher } from 'undici'
import { getNetworkProxySettings, setNetworkProxySettings } from '@lumet/shared/config/app-settings'
import type { NetworkProxySettings } from '@lumet/shared/config/config-types'
import { tellEnginesOfProxy } from '@lumet/shared/dadud/backend/process/shared-engine-process'
import type { Shell } from '../../shell/shell-types'
import { mainLog } from '../logs/main-log'

let installed: Dispatcher | undefined

/** Without windows there is none. */
type BrowserProxy = Pick<Shell, 'setProxy'> | undefined

/** At the start: an address that is no good leaves the app without a proxy rather than without a window. */
export async function applyConfiguredProxySettings(shell?: BrowserProxy): Promise<void> {
  const settings = getNetworkProxySettings() ?? { enabled: false }
  try {
    await applyProxySettings(shell, settings, await createDispatcher(settings))
  } catch (error) {
    mainLog.error('[proxy] The stored settings can not be used, going direct:', error)
    await applyProxySettings(shell, { enabled: false }, undefined)
  }
}

/** Stores nothing when an address is refused. */
export async function updateConfiguredProxySettings(
  shell: Shell,
  settings: NetworkProxySettings,
): Promise<void> {
  const dispatcher = await createDispatcher(settings)
  setNetworkProxySettings(settings)
  await applyProxySettings(shell, getNetworkProxySettings() ?? { enabled: false }, dispatcher)
  await tellEnginesOfProxy()
}

/** Undefined where no request goes through a proxy. */
async function createDispatcher(settings: NetworkProxySettings): Promise<Dispatcher | undefined> {
  const { enabled, httpProxy, httpsProxy } = settings
  if (!enabled || !(httpProxy || httpsProxy)) return undefined
  const { ProtocolProxyDispatcher } = await import('./proxy-dispatcher')
  return new ProtocolProxyDispatcher(settings)
}

async function applyProxySettings(
  shell: BrowserProxy,
  settings: NetworkProxySettings,
  dispatcher: Dispatcher | undefined,
): Promise<void> {
  const { enabled, httpProxy, httpsProxy, noProxy } = settings
  // The addresses may hold passwords.
  mainLog.info('[proxy] Applying proxy settings:', {
    enabled,
    hasHttpProxy: Boolean(httpProxy),
    hasHttpsProxy: Boolean(httpsProxy),
    hasNoProxy: Boolean(noProxy),
  })
  // Until there was a proxy, Node's own way serves, and its large library stays unloaded.
  if (dispatcher ?? installed) {
    const { Agent, setGlobalDispatcher } = await import('./proxy-dispatcher')
    const next = dispatcher ?? new Agent()
    setGlobalDispatcher(next)
    // Requests under way still end on the earlier one.
    installed?.close().catch(() => {})
    installed = next
  }
  await shell?.setProxy(settings)
}
