import { openJsonRpcPeer, type JsonRpcHandler } from '@lumet/shared/utils/json-rpc-peer'
import { createAcpServer } from './acp-server'
import { createClientRequests } from './client-requests'
import { closeIdleServers, killServers } from './mcp-clients'
import { killAllGroups } from './process-groups'
import { watchForStalls } from './stall-watch/watch-for-stalls'

const STOP_TIMEOUT_MS = 1500

export interface AcpOptions {
  isDesktop: boolean
  /** The model of sessions that choose none. */
  modelId?: string
}

/** Serves a client over standard input and output, until that ends. */
export function runAcp({ isDesktop, modelId }: AcpOptions): void {
  // Standard output belongs to the protocol; whatever a library prints goes to the log.
  console.log = console.info = console.debug = console.error

  const handlers: Record<string, JsonRpcHandler> = {}
  const peer = openJsonRpcPeer({
    input: process.stdin,
    output: process.stdout,
    handlers,
    onProblem: (text) => console.error(text),
  })
  const server = createAcpServer(createClientRequests(peer, isDesktop), modelId)
  Object.assign(handlers, server.handlers)
  closeIdleServers()
  // The app looks after its engine itself.
  if (!isDesktop) watchForStalls()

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
}
