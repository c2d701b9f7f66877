import type { ServerConfig } from '../../config/config-types'
import type { ServerStatus } from '../app-requests'
import { localCall } from '../contract'

export const SERVER_SETTINGS = {
  getServerConfig: localCall<() => Promise<ServerConfig>>('settings:getServerConfig'),
  setServerConfig: localCall<(config: ServerConfig) => Promise<void>>('settings:setServerConfig'),
  /** Answers first. The app that runs the server starts anew, wherever that is. */
  restartServer: localCall<() => Promise<void>>('settings:restartServer'),
  getServerStatus: localCall<() => Promise<ServerStatus>>('settings:getServerStatus'),
}
