// The server without windows: `npm start` runs it.
import { randomUUID } from 'node:crypto'
import { registerCoreRpcHandlers } from '@lumet/server-core/handlers/register-core-handlers'
import { bootstrapServer, type ServerInstance } from '@lumet/server-core/runtime/server-bootstrap'
import { setSessionPlatform } from '@lumet/server-core/sessions/host-hooks'
import { SessionManager } from '@lumet/server-core/sessions/session-manager'
import type { SessionOperations } from '@lumet/server-core/sessions/session-operations'
import { APP_VERSION } from '@lumet/shared/config/branding'

let instance: ServerInstance<SessionOperations> | undefined

async function stop(): Promise<void> {
  await instance?.stop()
  process.exit(0)
}

process.on('SIGINT', () => void stop())
process.on('SIGTERM', () => void stop())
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
  process.stdout.write(`LUMET_SERVER_URL=${protocol}://${host}:${port}\nLUMET_SERVER_TOKEN=${token}\n`)
} catch (error) {
  console.error('The server could not start:', error instanceof Error ? error.message : error)
  process.exit(1)
}
