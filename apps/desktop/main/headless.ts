// The server without windows: `npm start` runs it.
import { CONSOLE_LOGGER } from '@lumet/server-core/runtime/console-logger'
import { startCoreServer } from '@lumet/server-core/runtime/core-server'
import { protectTerminal } from '@lumet/server-core/runtime/protect-terminal'
import { getServerConfig } from '@lumet/shared/config/app-settings'
import { APP_VERSION } from '@lumet/shared/config/branding'
import { join } from 'node:path'
import { applyConfiguredProxySettings } from './network-proxy/network-proxy'
import { publishEnvironment } from './published-environment'
import { messagingGatewayLog } from './logs/messaging-log'
import { startAgain } from './server/restart-headless'
import { describeAddress } from './server/server-address'
import { chooseServerOptions, logServerMode } from './server/server-options'
import { registerServerSettingsHandlers } from './server/server-settings'
import { takeServerToken } from './server/server-token-variable'
import { checkWindowsMachine } from './check-windows-machine'

protectTerminal()
const givenToken = takeServerToken()
let instance: Awaited<ReturnType<typeof startCoreServer>> | undefined
let isStopping = false

async function restart(): Promise<void> {
  if (isStopping) return
  isStopping = true
  await instance?.stop({ comesBack: true })
  // Without a token of its own the next server would make another one, which nobody knows.
  startAgain(givenToken ?? (getServerConfig().enabled ? undefined : instance?.token))
}

async function stop(): Promise<void> {
  // A terminal and npm both pass on Ctrl+C: the second one must not cut off the first one's work.
  if (isStopping) return
  isStopping = true
  await instance?.stop()
  process.exit(0)
}

// The last one comes when the terminal is closed that it was started in.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => void stop())
// One failure must not end the work of all sessions.
process.on('uncaughtException', (error) => CONSOLE_LOGGER.error('Uncaught exception:', error))
process.on('unhandledRejection', (reason) => CONSOLE_LOGGER.error('Unhandled rejection:', reason))
// Whoever read the output may have gone.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

try {
  // Two folders above this bundle, from wherever it was started.
  const appPath = join(import.meta.dirname, '../..')
  const isPackaged = process.env.LUMET_IS_PACKAGED === 'true'
  publishEnvironment({ isPackaged, appPath, version: APP_VERSION }, appPath)
  await applyConfiguredProxySettings()
  await checkWindowsMachine()
  const options = chooseServerOptions(getServerConfig())
  // Nobody could reach it, and whoever watches over it would take it for sound.
  if (options.problem) throw new Error(options.problem)
  logServerMode(options)
  instance = await startCoreServer({
    serverId: 'local',
    serverVersion: APP_VERSION,
    bundledAssetsRoot: process.env.LUMET_BUNDLED_ASSETS_ROOT || appPath,
    serverToken: givenToken || options.token,
    rpcHost: options.host,
    rpcPort: options.port,
    tls: options.tls,
    messagingLog: messagingGatewayLog,
  })
  const { protocol, host, port, token } = instance
  const given = { ...options.given, token: Boolean(givenToken) }
  registerServerSettingsHandlers(instance.wsServer, { ...options, port, token, given }, () => void restart())
  // Other machines take no unencrypted line; this one does, and whoever has a tunnel to it.
  const shownHost = protocol === 'ws' && ['0.0.0.0', '::'].includes(host) ? '127.0.0.1' : host
  const url = describeAddress(shownHost, port, protocol === 'wss')
  // Whoever gave the token has it, and what a service writes is kept in a log that others read.
  const shownToken = givenToken ? '<as given>' : token
  process.stdout.write(`LUMET_SERVER_URL=${url}\nLUMET_SERVER_TOKEN=${shownToken}\n`)
} catch (error) {
  console.error('The server could not start:', error instanceof Error ? error.message : error)
  process.exit(1)
}
