/*
 * Starts a server by handing bootstrapServer the callbacks that create the session manager, the
 * messaging registry and the handlers' dependencies, and that tie them together. The callbacks
 * share three variables, for messaging, the event sink and the session manager, which are filled
 * in as the bootstrap proceeds. Session events then flow from the session manager to the clients
 * and to messaging. On shutdown sessions are saved before the messengers are stopped, and once
 * more after.
 */
import type { MessagingLogger } from '@lumet/messaging-gateway/messaging-logger'
import type { MessagingRegistry } from '@lumet/messaging-gateway/registry/messaging-registry'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { EventSink } from '@lumet/shared/protocol/rpc-contracts'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { registerCoreRpcHandlers } from '../handlers/register-core-handlers'
import { cleanupSessionFileWatchForClient } from '../handlers/rpc/session-folder-watch'
import { endShownFileWatch } from '../handlers/rpc/shown-file-watch'
import type { HandlerDeps } from '../handlers/handler-deps'
import { createMessaging } from '../messaging/create-messaging'
import { setImageProcessor } from '../services/images/image-utilities'
import { createModelFetchers } from '../services/models/model-fetchers'
import { ModelRefreshService } from '../services/models/model-refresh-service'
import { createSourceRuntime } from '../sessions/agents/source-runtime'
import type { BrowserPaneManager } from '../sessions/browser/browser-pane-manager'
import { setSessionPlatform } from '../sessions/host-hooks'
import { SessionManager } from '../sessions/session-manager'
import { stopRuns } from '../warehouse/stoppable-runs'
import { createHeadlessPlatform } from './headless-platform'
import type { PlatformServices } from './platform-services'
import { bootstrapServer, type ServerBootstrapOptions, type ServerInstance } from './server-bootstrap'

/**
 * The bootstrap options that startCoreServer fills itself. They are omitted from
 * CoreServerOptions, so a host that tried to pass one would get a type error.
 */
type Settled =
  | 'platformFactory'
  | 'applyPlatformToSubsystems'
  | 'initModelRefreshService'
  | 'createSessionManager'
  | 'createHandlerDeps'
  | 'setSessionEventSink'
  | 'initializeSessionManager'
  | 'beginStop'
  | 'cleanupSessionManager'

export interface CoreServerOptions extends Omit<Partial<ServerBootstrapOptions<SessionManager>>, Settled> {
  /** Without it, the services of a host without windows. */
  platform?: PlatformServices
  /** What only this host has for its handlers, such as windows. */
  hostDeps?: Partial<HandlerDeps>
  /** Where the agents get a browser: only a host with windows has one. */
  browserPanes?: BrowserPaneManager
  messagingLog?: MessagingLogger
}

export interface CoreServer extends ServerInstance<SessionManager> {
  messaging: MessagingRegistry
}

/** The server with everything that all hosts share: sessions, models and the core handlers. */
export async function startCoreServer(options: CoreServerOptions = {}): Promise<CoreServer> {
  // What is taken out here needs handling of its own; the rest goes to the bootstrap as the host
  // gave it.
  const { hostDeps, browserPanes = null, messagingLog, cleanupClientResources, ...others } = options
  const platform = options.platform ?? createHeadlessPlatform({ appVersion: options.serverVersion })
  // Made before the bootstrap because one instance serves three places: the bootstrap, the session
  // manager's context and the handlers.
  const models = new ModelRefreshService(createModelFetchers(platform), platform.logger)
  // Set in createHandlerDeps. The callbacks that read it, for events, initialization and cleanup,
  // rely on that having run before them.
  let messaging!: MessagingRegistry
  // Does nothing until setSessionEventSink replaces it, so what is pushed earlier is dropped
  // without an error.
  let pushToClients: EventSink = () => {}
  let sessions: SessionManager | undefined
  // The order of the spread decides what a host may change: its own registerAllRpcHandlers wins
  // over the core one, while the callbacks after the spread can't be replaced.
  const server = await bootstrapServer<SessionManager>({
    registerAllRpcHandlers: registerCoreRpcHandlers,
    ...others,
    platformFactory: () => platform,
    applyPlatformToSubsystems: () => {
      setSessionPlatform(platform)
      setImageProcessor(platform.imageProcessor)
    },
    initModelRefreshService: () => models,
    createSessionManager: () => {
      const sessionManager = new SessionManager()
      sessions = sessionManager
      sessionManager.context.connectionModels = models
      sessionManager.context.sourceRuntime = createSourceRuntime(platform.logger)
      sessionManager.context.browserPanes = browserPanes
      return sessionManager
    },
    // Ends what is kept for one client: its file watches, its viewing of sessions and its
    // warehouse runs. No session manager may exist yet, hence the optional call. The host's own
    // cleanup comes last.
    cleanupClientResources: (clientId) => {
      cleanupSessionFileWatchForClient(clientId)
      endShownFileWatch(clientId)
      sessions?.endViewing(clientId)
      stopRuns(clientId)
      cleanupClientResources?.(clientId)
    },
    createHandlerDeps: ({ sessionManager: { context } }) => {
      // Looks pushToClients up at each call. Messaging is created before the sink arrives, and
      // handing it the variable's present value would tie it to the empty function for good.
      const push: EventSink = (...pushed) => pushToClients(...pushed)
      messaging = createMessaging(context, platform, push, messagingLog)
      context.messaging = messaging
      // The host's entries come last, so one with the same key replaces the shared one.
      return { sessionManager: context.operations, platform, models, messaging, ...hostDeps }
    },
    setSessionEventSink(sessionManager, sink) {
      pushToClients = sink
      // Clients get each push, messaging only those on the session event channel, where the first
      // argument is the event itself. A new kind of push thus reaches clients without reaching
      // messaging.
      sessionManager.setEventSink((push, target, ...args) => {
        sink(push, target, ...args)
        if (push.channel === SESSIONS.onSessionEvent.channel) {
          messaging.onSessionEvent(target, args[0] as SessionEvent)
        }
      })
    },
    async initializeSessionManager(sessionManager) {
      // Messaging starts only when the sessions are ready, and only for workspaces without a
      // remote server.
      await sessionManager.initialize()
      const own = getWorkspaces().filter(({ remoteServer }) => !remoteServer)
      messaging.initializeWorkspaces(own.map(({ id }) => id))
    },
    beginStop: (sessionManager) => sessionManager.beginStop(),
    cleanupSessionManager: async (sessionManager) => {
      // First, since a host waits only so long, and a messenger may not answer.
      await sessionManager.flushAllSessions()
      // Sessions may still change while the messengers are being stopped, so they are flushed
      // again before the manager is cleaned up.
      await messaging.stopAll()
      await sessionManager.flushAllSessions()
      await sessionManager.cleanup()
    },
  })
  // These two need the socket server, which is there only once the bootstrap has returned; they
  // can't be set in createSessionManager with the rest of the context.
  const { context } = server.sessionManager
  context.pickClient = (...wanted) => server.wsServer.pickWorkspaceClient(...wanted)
  context.getWriter = (clientId) => server.wsServer.getWriter(clientId)
  return { ...server, messaging }
}
