/*
 * Types two settings requests, for the network proxy and for keeping the machine awake, which
 * resolve without a value, so a failure can only show as a rejection.
 */
import type { NetworkProxySettings } from '../../config/config-types'
import { localCall } from '../contract'

export const SETTINGS_GUI = {
  setNetworkProxySettings:
    localCall<(settings: NetworkProxySettings) => Promise<void>>('settings:setNetworkProxy'),
  setKeepAwakeWhileRunning: localCall<(enabled: boolean) => Promise<void>>('power:setKeepAwake'),
}
