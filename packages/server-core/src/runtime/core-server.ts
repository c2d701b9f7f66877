import { registerCoreRpcHandlers } from '../handlers/register-core-handlers'
import { cleanupSessionFileWatchForClient } from '../handlers/rpc/session-folder-watch'
import type { HandlerDeps } from '../handlers/handler-deps'
import { setImageProcessor } from '../services/images/image-utilities'
import { createModelFetchers } from '../services/models/model-fetchers'
import { ModelRefreshService } from '../services/models/model-refresh-service'
import { createSourceRuntime } from '../sessions/agents/source-runtime'
import type { BrowserPaneManager } from '../sessions/browser/browser-pane-manager'
import { setSessionPlatform } from '../sessions/host-hooks'
import { SessionManager } from '../sessions/session-manager'
import { createHeadlessPlatform } from './headless-platform'
import type { PlatformServices } from './platform-services'
import { bootstrapServer, type ServerBootstrapOptions, type ServerInstance } from './server-bootstrap'

type Settled =
  | 'platformFactory'
  | 'applyPlatformToSubsystems'
  | 'initModelRefreshService'
  | 'createSessionManager'
  | 'createHandlerDeps'
  | 'setSessionEventSink'
  | 'initializeSessionManager'
  | 'cleanupSessionManager'

export interface CoreServerOptions extends Omit<Partial<ServerBootstrapOptions<SessionManager>>, Settled> {
  /** Without it, the services of a host without windows. */
  platform?: PlatformServices
  /** What only this host has for its handlers, such as windows. */
  hostDeps?: Partial<HandlerDeps>
  /** Where the agents get a browser: only a host with windows has one. */
  browserPanes?: BrowserPaneManager
}

/** The server with everything that all hosts share: sessions, models and the core handlers. */
export function startCoreServer(options: CoreServerOptions = {}): Promise<ServerInstance<SessionManager>> {
  const { hostDeps, browserPanes = null, cleanupClientResources, ...others } = options
  const platform = options.platform ?? createHeadlessPlatform({ appVersion: options.serverVersion })
  const models = new ModelRefreshService(createModelFetchers(platform), platform.logger)
  return bootstrapServer<SessionManager>({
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
      sessionManager.context.connectionModels = models
      sessionManager.context.sourceRuntime = createSourceRuntime(platform.logger)
      sessionManager.context.browserPanes = browserPanes
      return sessionManager
    },
    cleanupClientResources: (clientId) => {
      cleanupSessionFileWatchForClient(clientId)
      cleanupClientResources?.(clientId)
    },
    createHandlerDeps: ({ sessionManager }) => ({
      sessionManager: sessionManager.context.operations,
      platform,
      models,
      ...hostDeps,
    }),
    setSessionEventSink: (sessionManager, sink) => sessionManager.setEventSink(sink),
    initializeSessionManager: (sessionManager) => sessionManager.initialize(),
    cleanupSessionManager: async (sessionManager) => {
      await sessionManager.flushAllSessions()
      sessionManager.cleanup()
    },
  })
}
