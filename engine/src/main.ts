import { openJsonRpcPeer, type JsonRpcHandler } from '@lumet/shared/utils/json-rpc-peer'
import { createAcpServer } from './acp-server'
import { createClientRequests } from './client-requests'
import { closeIdleServers, killServers } from './mcp-clients'
import { killAllGroups } from './process-groups'

const STOP_TIMEOUT_MS = 1500

// Standard output belongs to the protocol; whatever a library prints goes to the log.
console.log = console.info = console.debug = console.error
// One session's stray failure must not take the others down.
process.on('unhandledRejection', (reason) => console.error('Unhandled failure:', reason))

const options = process.argv.slice(2)
if (!options.includes('--acp')) {
  console.error('Usage: cli.js --acp [--channel=desktop] [--model <id>]')
  process.exit(2)
}

const handlers: Record<string, JsonRpcHandler> = {}
const peer = openJsonRpcPeer({
  input: process.stdin,
  output: process.stdout,
  handlers,
  onProblem: (text) => console.error(text),
})
const client = createClientRequests(peer, options.includes('--channel=desktop'))
const modelId = options.includes('--model') ? options[options.indexOf('--model') + 1] : undefined
const server = createAcpServer(client, modelId)
Object.assign(handlers, server.handlers)
closeIdleServers()

let isEnding = false

/** Nobody else ends what the tools started, so nothing may be left when this process is gone. */
async function end() {
  if (isEnding) return
  isEnding = true
  const timeout = new Promise((resolve) => setTimeout(resolve, STOP_TIMEOUT_MS))
  await Promise.race([server.endAllSessions(), timeout])
  killAllGroups()
  await killServers()
  process.exit(0)
}

void peer.closed.then(end)
for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void end())
