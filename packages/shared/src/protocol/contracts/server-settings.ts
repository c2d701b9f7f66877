import type { ServerConfig } from '../../config/config-types'
import type { ServerStatus } from '../app-requests'
import { localCall } from '../contract'

export const SERVER_SETTINGS = {
  getServerConfig: localCall<() => Promise<ServerConfig>>('settings:getServerConfig'),
  setServerConfig: localCall<(config: ServerConfig) => Promise<void>>('settings:setServerConfig'),
  getServerStatus: localCall<() => Promise<ServerStatus>>('settings:getServerStatus'),
}
