// The server without windows: `npm start` runs it.
import { randomUUID } from 'node:crypto'
import { CONSOLE_LOGGER } from '@lumet/server-core/runtime/console-logger'
import { startCoreServer } from '@lumet/server-core/runtime/core-server'
import { APP_VERSION } from '@lumet/shared/config/branding'

let instance: Awaited<ReturnType<typeof startCoreServer>> | undefined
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

// Where the warehouse's server and the shipped skills are looked for.
process.env.LUMET_RESOURCES_BASE ||= process.cwd()

try {
  instance = await startCoreServer({
    serverId: 'local',
    serverVersion: APP_VERSION,
    serverToken: process.env.LUMET_SERVER_TOKEN || randomUUID(),
    rpcPort: process.env.LUMET_RPC_PORT || 0,
  })
  const { protocol, host, port, token } = instance
  const address = host.includes(':') ? `[${host}]` : host
  process.stdout.write(`LUMET_SERVER_URL=${protocol}://${address}:${port}\nLUMET_SERVER_TOKEN=${token}\n`)
} catch (error) {
  console.error('The server could not start:', error instanceof Error ? error.message : error)
  process.exit(1)
}
