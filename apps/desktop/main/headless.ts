// The server without windows: `npm start` runs it.
import { randomUUID } from 'node:crypto'
import { registerCoreRpcHandlers } from '@lumet/server-core/handlers/register-core-handlers'
import { cleanupSessionFileWatchForClient } from '@lumet/server-core/handlers/rpc/session-folder-watch'
import { CONSOLE_LOGGER } from '@lumet/server-core/runtime/console-logger'
import { bootstrapServer, type ServerInstance } from '@lumet/server-core/runtime/server-bootstrap'
import { setSessionPlatform } from '@lumet/server-core/sessions/host-hooks'
import { SessionManager } from '@lumet/server-core/sessions/session-manager'
import type { SessionOperations } from '@lumet/server-core/sessions/session-operations'
import { APP_VERSION } from '@lumet/shared/config/branding'

let instance: ServerInstance<SessionOperations> | undefined
let isStopping = false

async function stop(): Promise<void> {
  // A terminal and npm both pass on Ctrl+C: the second one must not cut off the first one's work.
  if (isStopping) return
  isStopping = true
  await instance?.stop()
  process.exit(0)
}

process.on('SIGINT', () => void stop())
process.on('SIGTERM', () => void stop())
// One failure must not end the work of all sessions.
process.on('uncaughtException', (error) => CONSOLE_LOGGER.error('Uncaught exception:', error))
process.on('unhandledRejection', (reason) => CONSOLE_LOGGER.error('Unhandled rejection:', reason))
// Whoever read the output may have gone.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

try {
  instance = await bootstrapServer<SessionOperations>({
    serverId: 'local',
    serverVersion: APP_VERSION,
    applyPlatformToSubsystems: setSessionPlatform,
    serverToken: process.env.LUMET_SERVER_TOKEN || randomUUID(),
    rpcPort: process.env.LUMET_RPC_PORT || 0,
    createSessionManager: () => new SessionManager().context.operations,
    cleanupClientResources: cleanupSessionFileWatchForClient,
    createHandlerDeps: (given) => given,
    registerAllRpcHandlers: registerCoreRpcHandlers,
    setSessionEventSink: (sessionManager, sink) => sessionManager.setEventSink(sink),
    initializeSessionManager: (sessionManager) => sessionManager.initialize(),
    cleanupSessionManager: async (sessionManager) => {
      await sessionManager.flushAllSessions()
      sessionManager.cleanup()
    },
  })
  const { protocol, host, port, token } = instance
  const address = host.includes(':') ? `[${host}]` : host
  process.stdout.write(`LUMET_SERVER_URL=${protocol}://${address}:${port}\nLUMET_SERVER_TOKEN=${token}\n`)
} catch (error) {
  console.error('The server could not start:', error instanceof Error ? error.message : error)
  process.exit(1)
}
