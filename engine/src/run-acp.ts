import { errorText } from '@lumet/core/error-text'
import { openJsonRpcPeer, type JsonRpcHandler } from '@lumet/shared/utils/json-rpc-peer'
import { createAcpServer } from './acp-server'
import { createClientRequests } from './client-requests'
import { endEngine } from './end-engine'
import { rememberHome } from './settings/known-homes'
import { watchForStalls } from './stall-watch/watch-for-stalls'

export interface AcpOptions {
  isDesktop: boolean
  /** The model of sessions that choose none. */
  modelId?: string
}

/** Serves a client over standard input and output, until that ends. */
export function runAcp({ isDesktop, modelId }: AcpOptions): void {
  // Standard output belongs to the protocol; whatever a library prints goes to the log.
  console.log = console.info = console.debug = console.error
  // Whoever read it may have gone: there is still something to end.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

  try {
    rememberHome()
  } catch (error) {
    console.error('The home folder could not be noted:', errorText(error))
  }

  const handlers: Record<string, JsonRpcHandler> = {}
  const peer = openJsonRpcPeer({
    input: process.stdin,
    output: process.stdout,
    handlers,
    onProblem: (text) => console.error(text),
  })
  const server = createAcpServer(createClientRequests(peer, isDesktop), modelId)
  Object.assign(handlers, server.handlers)
  // The app looks after its engine itself.
  if (!isDesktop) watchForStalls()

  let isEnding = false

  async function end() {
    if (isEnding) return
    isEnding = true
    await endEngine(server)
    process.exit(0)
  }

  void peer.closed.then(end)
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void end())
}
