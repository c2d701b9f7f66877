import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { setKeepAwakeWhileRunning } from '@lumet/shared/config/app-settings'
import type { NetworkProxySettings } from '@lumet/shared/config/config-types'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { updateConfiguredProxySettings } from '../network-proxy/network-proxy'
import type { DesktopHost } from './desktop-host'

const { power, settings } = RPC_CHANNELS

export const GUI_HANDLED_CHANNELS = [power.SET_KEEP_AWAKE, settings.SET_NETWORK_PROXY] as const

/** The settings that concern the running app itself. */
export function registerSettingsGuiHandlers(server: RpcServer, { shell, keepAwake }: DesktopHost): void {
  registerHandlers(server, GUI_HANDLED_CHANNELS, {
    [power.SET_KEEP_AWAKE]: (_ctx, enabled: boolean) => {
      setKeepAwakeWhileRunning(enabled)
      keepAwake.setWanted(enabled)
    },
    [settings.SET_NETWORK_PROXY]: (_ctx, proxy: NetworkProxySettings) =>
      updateConfiguredProxySettings(shell, proxy),
  })
}
