/*
 * Starts the server inside the app's main process and ties it to the windows. The listening
 * options are settled first, then the session hooks, then the server itself, and last whatever
 * needs its real port or its socket: the network door, the settings handlers and the pushes to
 * windows. The host object carries the app's parts in, and the started server is what callers get
 * back.
 */
import { startCoreServer } from '@lumet/server-core/runtime/core-server'
import type { PlatformServices } from '@lumet/server-core/runtime/platform-services'
import { setSessionRuntimeHooks } from '@lumet/server-core/sessions/host-hooks'
import { getServerConfig } from '@lumet/shared/config/app-settings'
import { APP_VERSION } from '@lumet/shared/config/branding'
import type { Shell } from '../../shell/shell-types'
import type { BuiltInBrowser } from '../browser/built-in-browser'
import { reportError } from '../logs/error-reports'
import { registerAllRpcHandlers } from '../handlers/register-all-handlers'
import type { KeepAwake } from '../keep-awake'
import { messagingGatewayLog } from '../logs/messaging-log'
import { openNetworkDoor } from './network-door'
import { chooseServerOptions, isReachableLocally, logServerMode, withFreePort } from './server-options'
import { registerServerSettingsHandlers } from './server-settings'
import type { UpdateBadge } from '../windows/unread-badge'
import { checkWindowsMachine } from '../check-windows-machine'
import type { WindowManager } from '../windows/window-manager'

/** What the rest of the app gives to the server and its handlers. */
export interface LocalServerHost {
  shell: Shell
  platform: PlatformServices
  assetsRoot: string
  windows: WindowManager
  keepAwake: KeepAwake
  updateBadge: UpdateBadge
  browser: BuiltInBrowser
  relaunch: () => void
}

/** Loaded with the server, since it needs the same code. */
export { startEngineAhead } from '@lumet/server-core/handlers/engine-call-options'

export type LocalServer = Awaited<ReturnType<typeof startLocalServer>>

/** Starts the server that this app's windows use, and in server mode other machines too. */
export async function startLocalServer(host: LocalServerHost) {
  const { platform, windows, updateBadge, keepAwake } = host
  const options = await withFreePort(chooseServerOptions(getServerConfig()))
  logServerMode(options)
  await checkWindowsMachine()
  const isDirect = isReachableLocally(options)
  // Set before the server starts, so that sessions find the hooks from the beginning.
  setSessionRuntimeHooks({
    updateBadgeCount: updateBadge,
    onSessionStarted: () => keepAwake.onSessionStarted(),
    onSessionStopped: () => keepAwake.onSessionStopped(),
    captureException: (error, tags) => reportError(error, { ...tags }),
  })
  const server = await startCoreServer({
    platform,
    bundledAssetsRoot: host.assetsRoot,
    serverId: 'local',
    serverVersion: APP_VERSION,
    serverToken: options.token,
    rpcHost: isDirect ? options.host : '127.0.0.1',
    rpcPort: isDirect ? options.port : 0,
    hostDeps: { windowManager: windows, allowMicrophone: (on) => host.shell.allowMicrophone(on) },
    browserPanes: host.browser.forSessions,
    messagingLog: messagingGatewayLog,
    registerAllRpcHandlers: (server, deps, context) => registerAllRpcHandlers(server, deps, context, host),
    onClientConnected: ({ clientId, webContentsId }) => {
      if (webContentsId !== null) windows.clients.connected(webContentsId, clientId)
    },
    cleanupClientResources: (clientId) => windows.clients.disconnected(clientId),
  })
  // This is the port really bound, as port 0 in the options means any free one; the settings
  // handlers are given it in place of the requested one.
  const { port } = isDirect ? server : await openNetworkDoor(options, server.port)
  registerServerSettingsHandlers(server.wsServer, { ...options, port }, host.relaunch)
  windows.onWorkspaceClosed = (workspaceId) => server.sessionManager.clearActiveViewingSession(workspaceId)
  windows.setRpcEventSink((push, target, ...args) => server.wsServer.push(push, target, ...args))
  return server
}
