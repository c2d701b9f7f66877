/*
 * Starts a server from the parts that its host supplies, and returns the handle that stops it. The
 * token and the settings come first, then the lock on the user folder, and only then the session
 * manager and the socket. Once the socket listens, the handlers, the event sink and the sessions
 * follow. Options win over environment variables, which win over defaults. Stopping goes the other
 * way round and gives the lock back last, so that the next server finds the folder at rest.
 */
import { isSameSecret } from '@lumet/shared/utils/same-secret'
import type { RequestListener } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { SERVER_INFO } from '@lumet/shared/protocol/contracts/server-info'
import type { EventSink, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { setBundledAssetsRoot } from '@lumet/shared/utils/shipped-resources'
import type { HandlerDeps, ServerHandlerContext } from '../handlers/handler-deps'
import { WsRpcServer, type WsRpcTlsOptions } from '../transport/rpc-server'
import { bootstrapConfigArtifacts, ensureGlobalConfigExists } from './config-artifacts'
import { createHeadlessPlatform } from './headless-platform'
import type { PlatformServices } from './platform-services'
import { acquireServerLock, announceServerEnd, releaseServerLock } from './server-lock'
import { parseServerPort } from './server-port'
import { validateTokenEntropy } from './server-token'

const DEFAULT_PORT = 9100
/** Time for clients to hear of the shutdown before their connections close. */
const SHUTDOWN_GRACE_MS = 2000

/** Keeps the connections' model lists fresh while the server runs. */
export interface ModelRefreshService {
  startAll(): void
  stopAll?(): void
}

export interface ConnectedClient {
  clientId: string
  webContentsId: number | null
  workspaceId: string | null
}

/** What differs between the hosts of a server. */
export interface ServerBootstrapOptions<Manager> {
  /** Else `LUMET_SERVER_TOKEN`. */
  serverToken?: string
  /**
   * When it returns undefined, the headless platform is used, as if there were no factory.
   */
  platformFactory?: () => PlatformServices | undefined
  /** Where the files shipped with the app lie; else `LUMET_BUNDLED_ASSETS_ROOT`, else the current folder. */
  bundledAssetsRoot?: string
  /** For subsystems that keep the platform services themselves. */
  applyPlatformToSubsystems?: (platform: PlatformServices) => void
  initModelRefreshService?: () => ModelRefreshService
  createSessionManager: () => Manager
  /** Else `LUMET_RPC_HOST`, else only this machine. */
  rpcHost?: string
  /** Else `LUMET_RPC_PORT`, else 9100; 0 takes any free port. */
  rpcPort?: number | string
  validateSessionCookie?: (cookieHeader: string) => Promise<boolean>
  serverId?: string
  serverVersion?: string
  tls?: WsRpcTlsOptions
  httpHandler?: RequestListener
  onClientConnected?: (client: ConnectedClient) => void
  cleanupClientResources?: (clientId: string) => void
  createHandlerDeps: (given: { sessionManager: Manager; platform: PlatformServices }) => HandlerDeps
  registerAllRpcHandlers: (server: RpcServer, deps: HandlerDeps, context: ServerHandlerContext) => void
  setSessionEventSink: (sessionManager: Manager, sink: EventSink) => void
  initializeSessionManager: (sessionManager: Manager) => Promise<void>
  /** Called before clients hear of the end. */
  beginStop?: (sessionManager: Manager) => void
  cleanupSessionManager?: (sessionManager: Manager) => Promise<void> | void
}

export interface ServerInstance<Manager> {
  platform: PlatformServices
  sessionManager: Manager
  wsServer: WsRpcServer
  /** As it was asked for, for example "0.0.0.0". */
  host: string
  /**
   * The port in use, which differs from the requested one when that was 0.
   */
  port: number
  protocol: 'ws' | 'wss'
  token: string
  serverHandlerContext: ServerHandlerContext
  /** Does its work once, however often it is called. Clients of a server that comes back connect again by themselves. */
  stop: (options?: { comesBack?: boolean }) => Promise<void>
}

/** Brings a server up in the one order in which its parts can rely on one another. */
export async function bootstrapServer<Manager>(
  options: ServerBootstrapOptions<Manager>,
): Promise<ServerInstance<Manager>> {
  const { env } = process
  // An empty option falls through to the environment, and an empty variable ends in the error
  // below.
  const token = options.serverToken || env.LUMET_SERVER_TOKEN
  if (!token) {
    throw new Error('Server token is required. Pass options.serverToken or set LUMET_SERVER_TOKEN.')
  }
  // Checked before anything else is set up, so that a refused token leaves no lock and no open
  // socket behind. The warning has to wait until there is a logger.
  const tokenCheck = validateTokenEntropy(token)
  if (!tokenCheck.ok) throw new Error(`Weak server token: ${tokenCheck.error}`)

  const platform =
    options.platformFactory?.() ?? createHeadlessPlatform({ appVersion: options.serverVersion })
  const { logger } = platform
  setBundledAssetsRoot(options.bundledAssetsRoot || env.LUMET_BUNDLED_ASSETS_ROOT || process.cwd())
  if (tokenCheck.warning) logger.warn(`[bootstrap] ${tokenCheck.warning}`)
  options.applyPlatformToSubsystems?.(platform)
  bootstrapConfigArtifacts(platform)
  ensureGlobalConfigExists(platform)
  // Raises while another server works on the same folder, so it has to come before the session
  // manager is made and the port is opened.
  await acquireServerLock(logger)

  const modelRefresh = options.initModelRefreshService?.()
  const sessionManager = options.createSessionManager()

  const host = options.rpcHost || env.LUMET_RPC_HOST || '127.0.0.1'
  // Compared with undefined, since 0 is a valid choice that `||` would pass over. The name handed
  // along appears in the error, so that it points to the setting at fault.
  const port =
    options.rpcPort === undefined
      ? parseServerPort('LUMET_RPC_PORT', env.LUMET_RPC_PORT, DEFAULT_PORT)
      : parseServerPort('rpcPort', options.rpcPort, DEFAULT_PORT)
  const serverId = options.serverId ?? 'headless'
  const wsServer = new WsRpcServer({
    host,
    port,
    requireAuth: true,
    validateToken: (given) => Promise.resolve(isSameSecret(given, token)),
    validateSessionCookie: options.validateSessionCookie,
    serverId,
    serverVersion: options.serverVersion,
    tls: options.tls,
    httpHandler: options.httpHandler,
    onClientConnected: (clientId, webContentsId, workspaceId) =>
      options.onClientConnected?.({ clientId, webContentsId, workspaceId }),
    onClientDisconnected: (clientId) => options.cleanupClientResources?.(clientId),
  })
  // The real port is known only after this, which is why the log line and the result read it from
  // `wsServer` and not from `port`.
  await wsServer.listen()

  // No wait from here to the registration: no request may meet a part of the handlers.
  const deps = options.createHandlerDeps({ sessionManager, platform })
  const serverHandlerContext: ServerHandlerContext = {
    getConnectedClientCount: () => wsServer.getConnectedClientCount(),
    serverId,
    startedAt: Date.now(),
  }
  options.registerAllRpcHandlers(wsServer, deps, serverHandlerContext)
  // Set before the sessions are initialized, so that events they raise meanwhile already have a
  // way to the clients.
  options.setSessionEventSink(sessionManager, (push, target, ...args) => wsServer.push(push, target, ...args))
  await options.initializeSessionManager(sessionManager)
  modelRefresh?.startAll()
  const { protocol } = wsServer
  logger.info(`Orvan Code server listening on ${protocol}://${host}:${wsServer.port}`)

  // Set before the first wait in stop, so that a second call, even one made at the same moment,
  // returns at once. That call doesn't wait for the first to finish.
  let stopping = false
  const stop = async ({ comesBack = false } = {}): Promise<void> => {
    if (stopping) return
    stopping = true
    // Marks the lock as ending, so that a server started meanwhile waits up to 30 seconds for this
    // one instead of failing at once.
    announceServerEnd()
    logger.info('Shutting down...')
    // The order matters: clients hear of the end while the socket is still open, and the session
    // manager is cleaned up before it closes. A server that comes back skips the notice and with
    // it the wait for clients to leave.
    const steps: [failure: string, step: () => unknown][] = [
      ['begin the stop', () => options.beginStop?.(sessionManager)],
      ['send shutdown notification', () => (comesBack ? undefined : announceShutdown(wsServer))],
      ['stop model refresh service', () => modelRefresh?.stopAll?.()],
      ['clean up session manager', () => options.cleanupSessionManager?.(sessionManager)],
      ['close WS server', () => wsServer.close()],
    ]
    // One at a time, and a failed step is only logged: a session manager that can't be cleaned up
    // must not keep the socket open or the lock in place.
    for (const [failure, step] of steps) {
      try {
        await step()
      } catch (error) {
        logger.error(`[bootstrap] Failed to ${failure}:`, error)
      }
    }
    // Last, because another server may take over the folder as soon as the lock is gone.
    releaseServerLock()
  }
  return {
    platform,
    sessionManager,
    wsServer,
    host,
    port: wsServer.port,
    protocol,
    token,
    serverHandlerContext,
    stop,
  }
}

async function announceShutdown(server: WsRpcServer): Promise<void> {
  server.push(
    SERVER_INFO.onServerShuttingDown,
    { to: 'all' },
    { reason: 'shutdown', graceMs: SHUTDOWN_GRACE_MS, timestamp: Date.now() },
  )
  const end = Date.now() + SHUTDOWN_GRACE_MS
  // Ends early once no client is left. If one leaves after 50 ms and another stays, the wait lasts
  // the full 2000 ms, and closing the server then cuts the second one off.
  while (server.getConnectedClientCount() > 0 && Date.now() < end) await sleep(20)
}
