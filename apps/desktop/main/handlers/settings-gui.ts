/*
 * Applies changed settings to the running app as well as passing them to the configuration.
 */
import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { setKeepAwakeWhileRunning } from '@lumet/shared/config/app-settings'
import { SETTINGS_GUI } from '@lumet/shared/protocol/contracts/settings-gui'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { updateConfiguredProxySettings } from '../network-proxy/network-proxy'
import type { DesktopHost } from './desktop-host'

/** The settings that concern the running app itself. */
export function registerSettingsGuiHandlers(server: RpcServer, { shell, keepAwake }: DesktopHost): void {
  registerHandlers(server, SETTINGS_GUI, {
    setKeepAwakeWhileRunning: (_ctx, enabled) => {
      // Both calls are needed: the first goes to the app's settings, the second to the KeepAwake
      // object that is already at work.
      setKeepAwakeWhileRunning(enabled)
      keepAwake.setKeepAwakeSetting(enabled)
    },
    // The result is returned, so a failure of the update reaches the caller.
    setNetworkProxySettings: (_ctx, proxy) => updateConfiguredProxySettings(shell, proxy),
  })
}
