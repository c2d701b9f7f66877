/*
 * Runs an HTTP server on a free port whose only use is to be upgraded to WebSocket. Each upgrade
 * request is classified first; a refused one gets a bare status line, an accepted one goes on to
 * the voice connection handler. A timer closes open clients soon after the user's switch goes off,
 * and closing the server does the same for good.
 */
import { isSameSecret } from '@lumet/shared/utils/same-secret'
import { once } from 'node:events'
import { createServer, STATUS_CODES, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { WebSocket, WebSocketServer, type ServerOptions } from 'ws'
import { createVoiceConnectionHandler, type VoiceConnectionDeps } from './voice-connection'

export interface VoiceServerOptions extends VoiceConnectionDeps {
  /**
   * Expected as the token parameter in the query of each upgrade request.
   */
  token: string
  /** The pages that may connect. */
  allowedOrigins: string[]
  /** The user's switch. */
  isEnabled: () => boolean
  /** On which to listen. Without one, only this machine reaches the server. */
  host?: string
}

export interface VoiceServer {
  port: number
  /** Without the token. */
  url: string
  /**
   * Can be called repeatedly: later calls get the promise of the first.
   */
  close(): Promise<void>
}

const STREAM_PATH = '/voice/stream'
const VOICE_MAX_PAYLOAD_BYTES = 1024 * 1024
/**
 * The switch is a function that gives no notice, so it is asked at this interval. New upgrades ask
 * it themselves and are refused at once.
 */
const ENABLED_CHECK_MS = 1000
/** A client that doesn't answer the closing is cut off. (The types lack the option.) */
const SOCKET_OPTIONS: ServerOptions & { closeTimeout: number } = {
  noServer: true,
  maxPayload: VOICE_MAX_PAYLOAD_BYTES,
  closeTimeout: 2000,
}

/** Takes the speech that this machine's windows record, and gives them its text. */
export async function startVoiceServer(options: VoiceServerOptions): Promise<VoiceServer> {
  const { logger, isEnabled, host = '127.0.0.1' } = options
  const sockets = new WebSocketServer(SOCKET_OPTIONS)
  const serve = createVoiceConnectionHandler(options)
  const server = createServer((_request, response) => {
    response.writeHead(426, { 'content-type': 'text/plain' }).end('Upgrade Required')
  })
  server.on('upgrade', (request, socket, head) => {
    // An error event without a listener is thrown, so a client that resets its connection here
    // could end the process.
    socket.on('error', (error) => logger.debug('voice: upgrade socket error:', error))
    const refusal = classifyVoiceUpgrade(request, options)
    if (refusal) {
      logger.warn(`voice: rejected upgrade ${refusal.reason}`)
      refuse(socket, refusal.status)
    } else sockets.handleUpgrade(request, socket, head, serve)
  })
  // Port 0 lets the system pick a free one, which is read back from the address below.
  server.listen(0, host)
  // Rejects when listening fails, so the caller gets that error. Later errors need the listener
  // below.
  await once(server, 'listening')
  server.on('error', (error) => logger.warn('voice: server error after listen:', error))

  const closeClients = (code: number, reason: string): number => {
    // Clients that are closing already are left out, so they are neither closed twice nor counted.
    const open = [...sockets.clients].filter((client) => client.readyState === WebSocket.OPEN)
    for (const client of open) client.close(code, reason)
    return open.length
  }
  const watch = setInterval(() => {
    if (!isEnabled() && closeClients(1001, 'voice disabled') > 0) {
      logger.info('voice: closing active clients because voice is disabled')
    }
  }, ENABLED_CHECK_MS)
  // The timer alone must not keep the process alive.
  watch.unref()

  const stop = async () => {
    clearInterval(watch)
    const count = closeClients(1001, 'server shutting down')
    logger.info(`voice: shutting down stream server (${count} active client(s))`)
    // Listens before closing, so the event can't be missed.
    const closed = once(server, 'close')
    server.close()
    // Ends plain HTTP connections only. Upgraded sockets end by their closing handshake or, after
    // two seconds, by the close timeout.
    server.closeAllConnections()
    await closed
    logger.info('voice: stream server shutdown complete')
  }
  const { port } = server.address() as AddressInfo
  const url = `ws://${host}:${port}${STREAM_PATH}`
  logger.info(`voice: stream server listening on ${url}`)
  let closing: Promise<void> | undefined
  return { port, url, close: () => (closing ??= stop()) }
}

function classifyVoiceUpgrade(
  { url = '', headers }: IncomingMessage,
  { token, isEnabled, allowedOrigins }: VoiceServerOptions,
): { status: number; reason: string } | undefined {
  const [path, query] = url.split('?')
  if (path !== STREAM_PATH) return { status: 404, reason: `for path: ${path}` }
  // Checked before the switch and the origin, so whoever lacks the token learns nothing of either.
  if (!isSameSecret(new URLSearchParams(query).get('token') ?? '', token)) {
    return { status: 401, reason: 'with invalid token' }
  }
  if (!isEnabled()) return { status: 403, reason: 'while disabled' }
  const { origin = '' } = headers
  return allowedOrigins.includes(origin) ? undefined : { status: 403, reason: `with origin: ${origin}` }
}

function refuse(socket: Duplex, status: number): void {
  // An upgrade has no response object, so the answer is written by hand, and the socket is
  // destroyed once it is flushed.
  socket.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\n\r\n`, () => socket.destroy())
}
