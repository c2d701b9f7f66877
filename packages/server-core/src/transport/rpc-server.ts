/*
 * Serves calls and events over WebSocket on top of one HTTP or HTTPS server. A socket's first
 * readable frame goes to `admit`, which resumes an earlier client or registers a new one; later
 * frames go through `receive` to a handler, a pending invoke or the event buffer. `push` numbers
 * and buffers events per client, also for clients that are away, so that `resume` can replay them.
 * A client's record sits in `clients` while it is connected; `disconnect` moves it to
 * `disconnectedClients` and `resume` moves it back. The port is known only once `listen` has
 * resolved.
 */
import { errorText } from '@lumet/core/error-text'
import { createLogger } from '@lumet/core/scoped-logger'
import type { Push } from '@lumet/shared/protocol/contract'
import {
  HANDLER_TIMEOUT_MS,
  HEARTBEAT_INTERVAL_MS,
  HEARTBEAT_MAX_MISSED,
  MAX_REQUEST_BYTES,
  PROTOCOL_VERSION,
  type MessageEnvelope,
  type WireError,
} from '@lumet/shared/protocol/envelope'
import { serializeEnvelope } from '@lumet/shared/protocol/envelope-codec'
import {
  CodedError,
  type HandlerFn,
  type PushTarget,
  type RpcServer,
} from '@lumet/shared/protocol/rpc-contracts'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import {
  createServer as createHttpServer,
  type IncomingMessage,
  type RequestListener,
  type Server,
} from 'node:http'
import { createServer as createHttpsServer } from 'node:https'
import { WebSocket, WebSocketServer } from 'ws'
import { isTarget, type ClientConnection } from './client-connection'
import { decodeFrame, encodeFrame } from './frame-codec'
import { accepts, versionRefusal, type Validator } from './handshake-checks'
import {
  addPiece,
  ANSWER_PIECE_CHANNEL,
  cutIntoPieces,
  joinPieces,
  PIECE_LENGTH,
  REQUEST_PIECE_CHANNEL,
  takePiece,
} from './long-messages'
import { PendingInvokes } from './pending-invokes'
import { dropAcknowledged, evictEvents, missedEvents } from './replay-buffer'
import { RetainedClients } from './retained-clients'
import { holdsTooManyValues } from './value-count'

export interface WsRpcTlsOptions {
  cert: string | Buffer
  key: string | Buffer
  ca?: string | Buffer | (string | Buffer)[]
  passphrase?: string
}

/**
 * Without `requireAuth` neither validator is consulted. A port of 0, the default, lets the system
 * choose a free one, which the server's `port` then tells.
 */
export interface WsRpcServerOptions {
  host?: string
  port?: number
  requireAuth?: boolean
  validateToken?: Validator
  /** Checks the Cookie header of the connection's upgrade request. */
  validateSessionCookie?: Validator
  serverId?: string
  serverVersion?: string
  tls?: WsRpcTlsOptions
  /** Most registered clients at a time; 0 or less means no limit. */
  maxClients?: number
  onClientConnected?: (clientId: string, webContentsId: number | null, workspaceId: string | null) => void
  onClientDisconnected?: (clientId: string) => void
  /** Answers plain HTTP requests on the same port. */
  httpHandler?: RequestListener
}

const HANDSHAKE_TIMEOUT_MS = 5000
/** Whoever has not been admitted yet may not make the server hold more than this. */
const MAX_HANDSHAKE_BYTES = 1024 * 1024
/** A client that lets this much pile up does not read; it may resume. Well above the largest single message. */
const MAX_UNREAD_BYTES = 256 * 1024 * 1024

const log = createLogger('ws-rpc-server')

export class WsRpcServer implements RpcServer {
  private readonly clients = new Map<string, ClientConnection>()
  private readonly handlers = new Map<string, HandlerFn>()
  private readonly pendingInvokes = new PendingInvokes()
  private readonly disconnectedClients = new RetainedClients()
  /**
   * `noServer` leaves the upgrade to the HTTP server's event in `listen`, so that plain requests
   * and sockets share one port. A message above `maxPayload` makes the library close that
   * connection.
   */
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_REQUEST_BYTES })
  private http?: Server
  private heartbeat?: NodeJS.Timeout
  /**
   * Read by `disconnect`: clients dropped during shutdown are not retained.
   */
  private closed = false
  private boundPort = 0
  private boundProtocol: 'ws' | 'wss' = 'ws'

  constructor(private readonly options: WsRpcServerOptions = {}) {
    // A long request comes as several calls on this channel, gathered in `client.arriving`. The
    // request that follows with `isInPieces` set carries no arguments of its own; `takeArrived`
    // joins the pieces for it.
    this.handle(REQUEST_PIECE_CHANNEL, ({ clientId }, requestId, piece) => {
      const client = this.clients.get(clientId)
      if (client) client.arriving = addPiece(client.arriving, requestId, piece)
    })
    // The counterpart for long answers: `answer` leaves the pieces in `waitingAnswers` under the
    // request's id and sends only their count, and the client fetches them here by index.
    this.handle(ANSWER_PIECE_CHANNEL, ({ clientId }, requestId, index) =>
      takePiece(this.clients.get(clientId)!.waitingAnswers, requestId, index),
    )
  }

  get port(): number {
    return this.boundPort
  }

  get protocol(): 'ws' | 'wss' {
    return this.boundProtocol
  }

  getConnectedClientCount(): number {
    return this.clients.size
  }

  hasWorkspaceClients(workspaceId: string): boolean {
    return [...this.clients.values()].some((client) => client.workspaceId === workspaceId)
  }

  /** One of the clients that show the workspace: the preferred one, if it is among them. */
  pickWorkspaceClient(workspaceId: string, preferredId?: string, writer?: string): string | undefined {
    const there = [...this.clients.values()].filter(
      (client) => client.workspaceId === workspaceId && (!writer || client.writer === writer),
    )
    // A Map keeps insertion order, and a resumed client is inserted anew, so the fallback is
    // whoever connected or came back last. With nobody there the result is undefined.
    return (there.find(({ id }) => id === preferredId) ?? there.at(-1))?.id
  }

  getWriter(clientId: string): string | undefined {
    return this.clients.get(clientId)?.writer
  }

  async listen(): Promise<void> {
    const { host = '127.0.0.1', port = 0, tls, httpHandler = answerUpgradeRequired } = this.options
    this.boundProtocol = tls ? 'wss' : 'ws'
    const http = tls ? createHttpsServer(tls, httpHandler) : createHttpServer(httpHandler)
    this.http = http
    http.on('upgrade', (request, socket, head) => {
      this.sockets.handleUpgrade(request, socket, head, (webSocket) => this.accept(webSocket, request))
    })
    http.listen(port, host)
    // `once` rejects if 'error' comes before 'listening', so a port already in use fails `listen`
    // itself.
    await once(http, 'listening')
    // Running out of file handles is reported here, and must not end the process.
    http.on('error', (error) => log.error('Listening socket failed', { message: error.message }))
    // Read back from the socket, because the requested port may have been 0.
    this.boundPort = (http.address() as { port: number }).port
    this.heartbeat = setInterval(() => this.pingClients(), HEARTBEAT_INTERVAL_MS)
  }

  close(): void {
    // Must come before the loop below, whose `disconnect` calls would otherwise retain the clients
    // again.
    this.closed = true
    clearInterval(this.heartbeat)
    this.pendingInvokes.failAll('Server shutting down')
    for (const client of [...this.clients.values()]) this.disconnect(client)
    // Sockets still in their handshake have no record in `clients`, so the loop above did not
    // reach them.
    for (const socket of this.sockets.clients) socket.terminate()
    this.disconnectedClients.clear()
    this.sockets.close()
    // With `noServer`, closing the WebSocket server leaves the HTTP server running; it has to be
    // closed on its own.
    this.http?.close()
  }

  /**
   * A channel has one handler for the life of the server. The constructor has already taken the
   * two piece channels.
   */
  handle(channel: string, handler: HandlerFn): void {
    if (this.handlers.has(channel)) throw new Error(`Handler already registered for channel: ${channel}`)
    this.handlers.set(channel, handler)
  }

  updateClientWorkspace(clientId: string, workspaceId: string): void {
    const client = this.clients.get(clientId)
    if (client) client.workspaceId = workspaceId
  }

  /**
   * Sends an event to the connected clients that match the target and stores it for them and for
   * matching clients that are away. Each client has its own numbering, so the same event may be 7
   * for one and 42 for another.
   */
  push({ channel }: Pick<Push, 'channel'>, target: PushTarget, ...args: unknown[]): void {
    const now = Date.now()
    let event: string
    try {
      // The empty id has to be the first key of the text: the slice below cuts off exactly the 8
      // characters `{"id":""` and keeps the rest from the comma on.
      event = serializeEnvelope({ id: '', type: 'event', channel, args, serverId: this.serverId })
    } catch (error) {
      // The event is dropped before a number was given out, so the clients see no gap in their
      // sequence.
      log.error('Event cannot be sent', { channel, message: errorText(error) })
      return
    }
    // Only id and number differ from client to client; the rest is written once for all.
    const rest = event.slice('{"id":""'.length)
    const enqueue = (client: ClientConnection): string => {
      const seq = ++client.lastSentSeq
      // With `lastSentSeq` at 41 before the call, the text becomes
      // `{"id":"<uuid>","seq":42,"type":"event",...`, the part from `,"type"` on being the shared
      // rest.
      const data = `{"id":"${randomUUID()}","seq":${seq}${rest}`
      client.eventBuffer.push({ seq, data, timestamp: now })
      evictEvents(client.eventBuffer, now)
      return data
    }
    for (const client of this.clients.values()) {
      // `enqueue` runs before `sendFrame`, so an event that the socket can no longer take is still
      // in the buffer for a resume.
      if (isTarget(client, target)) sendFrame(client.ws, enqueue(client))
    }
    for (const client of this.disconnectedClients) {
      if (isTarget(client, target)) enqueue(client)
    }
  }

  /**
   * Calls a client and waits for its response, which `receive` hands to `pendingInvokes` by the id
   * made here. If the client goes first, `disconnect` reports that to the same place.
   */
  async invokeClient(clientId: string, channel: string, ...args: unknown[]): Promise<unknown> {
    const client = this.clients.get(clientId)
    if (!client) throw new CodedError('CLIENT_DISCONNECTED', `Client not connected: ${clientId}`)
    if (!client.capabilities.has(channel)) {
      throw new CodedError('CAPABILITY_UNAVAILABLE', `Client lacks capability: ${channel}`)
    }
    const id = randomUUID()
    // Encoded before the wait is entered: arguments that cannot be encoded throw here and leave no
    // pending entry behind.
    const request = encodeFrame({ id, type: 'request', channel, args, serverId: this.serverId })
    const answer = this.pendingInvokes.wait(id, clientId, channel)
    sendFrame(client.ws, request)
    return answer
  }

  private get serverId(): string {
    return this.options.serverId ?? 'local'
  }

  /**
   * Only registered, connected clients count, not retained ones or sockets in their handshake.
   * With the default of 50, the 51st is refused.
   */
  private isFull(): boolean {
    const { maxClients = 50 } = this.options
    return maxClients > 0 && this.clients.size >= maxClients
  }

  private refuseForCapacity(socket: WebSocket): void {
    log.warn('Connection rejected: at capacity', {
      maxClients: this.options.maxClients ?? 50,
      current: this.clients.size,
    })
    socket.close(4008, 'Server at capacity')
  }

  private accept(socket: WebSocket, request: IncomingMessage): void {
    // The close that follows an error says enough.
    socket.on('error', () => {})
    // Counts raw bytes on the connection, not messages, so many small frames add up as well. The
    // limit is lifted once the client is admitted.
    const liftLimit = limitBytes(request, MAX_HANDSHAKE_BYTES, () => socket.terminate())
    if (this.isFull()) {
      this.refuseForCapacity(socket)
      return
    }
    let client: ClientConnection | undefined
    // Set before the asynchronous `admit` starts, so a socket gets one handshake. Frames that
    // arrive while it is being checked are ignored, since `client` is still undefined then.
    let greeted = false
    const timer = setTimeout(() => socket.close(4001, 'Handshake timeout'), HANDSHAKE_TIMEOUT_MS)
    socket.on('message', (data: Buffer) => {
      // A peer may go on talking after it was refused.
      if (socket.readyState !== WebSocket.OPEN) return
      // Checked before decoding, because parsing is the costly part.
      if (holdsTooManyValues(data)) return socket.close(1009, 'Too many values')
      const envelope = decode(data)
      if (!envelope) socket.close(4002, 'Invalid JSON')
      else if (client) this.receive(client, socket, envelope)
      else if (!greeted) {
        greeted = true
        // The timeout covers only the wait for a first readable frame; a slow token check does not
        // run into it.
        clearTimeout(timer)
        void this.admit(socket, envelope, request.headers.cookie).then((admitted) => {
          client = admitted
          if (client) liftLimit()
        })
      }
    })
    socket.on('close', () => {
      clearTimeout(timer)
      // After a resume the record belongs to another socket.
      if (client?.ws === socket) this.disconnect(client)
    })
    // Any byte says that the client lives: behind a file on a slow line, its pong comes late.
    request.socket.on('data', () => {
      // Pongs arrive as bytes too, so no separate pong listener is needed. A socket that a resume
      // has replaced must not keep the record alive.
      if (client?.ws !== socket) return
      client.alive = true
      client.missedPongs = 0
    })
  }

  /**
   * Checks from cheap to costly: frame type, protocol version, then credentials. Undefined means
   * that the socket got no client; refusals close it.
   */
  private async admit(
    socket: WebSocket,
    handshake: MessageEnvelope,
    cookie: string | undefined,
  ): Promise<ClientConnection | undefined> {
    if (handshake.type !== 'handshake') {
      socket.close(4003, 'Expected handshake')
      return undefined
    }
    // The error frame goes out before the close, under the handshake's id, so that the client
    // learns the code and the text and not just a close number.
    const refuse = (code: string, message: string, closeCode: number, reason: string): undefined => {
      sendFrame(socket, encodeFrame({ id: handshake.id, type: 'error', error: { code, message } }))
      socket.close(closeCode, reason)
    }
    const refusal = versionRefusal(handshake.protocolVersion)
    if (refusal) return refuse('PROTOCOL_VERSION_UNSUPPORTED', refusal, 4004, 'Protocol version unsupported')
    if (this.options.requireAuth) {
      // Either one is enough; the cookie is looked at only when the token was not accepted.
      const authenticated =
        (await accepts(this.options.validateToken, handshake.token)) ||
        (await accepts(this.options.validateSessionCookie, cookie))
      if (!authenticated) {
        return refuse(
          'AUTH_FAILED',
          handshake.token ? 'Invalid token' : 'Token required',
          4005,
          'Auth failed',
        )
      }
    }
    // The peer may have left, and others may have come, while its token was checked.
    if (socket.readyState !== WebSocket.OPEN) return undefined
    // Asked a second time because the check in `accept` lies before the wait for the validators.
    if (this.isFull()) {
      this.refuseForCapacity(socket)
      return undefined
    }
    // A handshake that cannot be resumed is not an error: it gets a new client with a new id.
    return this.resume(socket, handshake) ?? this.register(socket, handshake)
  }

  private register(socket: WebSocket, handshake: MessageEnvelope): ClientConnection {
    const { clientCapabilities } = handshake
    const client: ClientConnection = {
      id: randomUUID(),
      ws: socket,
      ...identityOf(handshake),
      capabilities: new Set(Array.isArray(clientCapabilities) ? clientCapabilities : []),
      waitingAnswers: new Map(),
      alive: true,
      missedPongs: 0,
      eventBuffer: [],
      lastSentSeq: 0,
      lastAckedSeq: 0,
    }
    this.clients.set(client.id, client)
    // Acknowledged before `announce`, so events pushed by the callback follow the acknowledgement
    // on the wire.
    this.acknowledge(client, handshake, {})
    const { id: clientId, webContentsId, workspaceId } = client
    log.info('Client connected', { clientId, webContentsId, workspaceId })
    this.announce(client)
    return client
  }

  /** Gives an earlier client its identity back, with the events it missed or the notice that they are gone. */
  private resume(socket: WebSocket, handshake: MessageEnvelope): ClientConnection | undefined {
    const { reconnectClientId, lastSeq: reported } = handshake
    // Without the last number seen it cannot be told what was missed, so the client is registered
    // as new.
    if (!reconnectClientId || typeof reported !== 'number') return undefined
    const client = this.disconnectedClients.get(reconnectClientId) ?? this.clients.get(reconnectClientId)
    if (!client) return undefined
    const { workspaceId, webContentsId } = identityOf(handshake)
    // An id alone does not give a record back: workspace and web contents must match too. On a
    // mismatch the old record stays as it was.
    if (client.workspaceId !== workspaceId || client.webContentsId !== webContentsId) {
      log.warn('Reconnect identity mismatch', { reconnectClientId })
      return undefined
    }
    // A line can break without the server seeing it; the client's return proves that it did.
    if (this.clients.has(client.id)) this.disconnect(client)
    // Left in both collections, the client would have each later event numbered and buffered twice
    // by `push`.
    this.disconnectedClients.remove(client.id)
    client.ws = socket
    client.alive = true
    client.missedPongs = 0
    evictEvents(client.eventBuffer, Date.now())

    // Numbers seen stand still after a stale resume, but the client has reloaded what they stood for.
    const { skipped } = client
    // Say a stale resume skipped from 10 to 50 and the client has since sent a frame, which made
    // `known` true. If it reports 10 again, it is treated as having seen 50. Without that frame,
    // 10 is taken at its word.
    const lastSeq = skipped?.known && skipped.from === reported ? skipped.to : reported
    const missed = missedEvents(client.eventBuffer, lastSeq, client.lastSentSeq)
    // An empty list is truthy: a client that missed nothing resumes normally and is not told that
    // it is stale.
    if (missed) {
      this.acknowledge(client, handshake, { reconnected: true })
      for (const event of missed) sendFrame(socket, event.data)
      log.info('Client reconnected with replay', {
        clientId: client.id,
        replayedCount: missed.length,
        lastSeq,
      })
    } else {
      // Not yet known to the client; `receive` sets the flag with the first frame that arrives on
      // the new socket.
      client.skipped = { from: reported, to: client.lastSentSeq, known: false }
      this.acknowledge(client, handshake, { reconnected: true, stale: true })
      log.info('Client reconnected as stale', {
        clientId: client.id,
        lastSeq,
        firstBufferedSeq: client.eventBuffer[0]?.seq,
        lastSentSeq: client.lastSentSeq,
      })
    }
    this.clients.set(client.id, client)
    this.announce(client)
    return client
  }

  /**
   * Answers a handshake under its own id. The channels are those registered at this moment; an
   * empty `serverVersion` is treated as absent.
   */
  private acknowledge(
    client: ClientConnection,
    handshake: MessageEnvelope,
    outcome: Pick<MessageEnvelope, 'reconnected' | 'stale'>,
  ): void {
    const acknowledgement: MessageEnvelope = {
      id: handshake.id,
      type: 'handshake_ack',
      protocolVersion: PROTOCOL_VERSION,
      serverVersion: this.options.serverVersion || undefined,
      serverTime: Date.now(),
      serverTimeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      clientId: client.id,
      registeredChannels: [...this.handlers.keys()],
      ...outcome,
    }
    sendFrame(client.ws, encodeFrame(acknowledgement))
  }

  private announce({ id, webContentsId, workspaceId }: ClientConnection): void {
    shielded(() => this.options.onClientConnected?.(id, webContentsId, workspaceId))
  }

  private disconnect(client: ClientConnection): void {
    // Makes a second call harmless. One does come: `terminate` below leads to the socket's 'close'
    // event, which calls this method again.
    if (!this.clients.delete(client.id)) return
    // Half-sent requests and unfetched answers belong to the broken line and are not carried into
    // a resume.
    client.arriving = undefined
    client.waitingAnswers.clear()
    client.ws.terminate()
    log.info('Client disconnected', { clientId: client.id })
    // Retained first, so that what the callback pushes reaches the client when it resumes.
    if (!this.closed) this.disconnectedClients.add(client)
    this.pendingInvokes.failClient(client.id)
    shielded(() => this.options.onClientDisconnected?.(client.id))
  }

  private receive(client: ClientConnection, socket: WebSocket, envelope: MessageEnvelope): void {
    // Catches frames of a socket that a resume has replaced, and of a client already removed.
    if (client.ws !== socket || !this.clients.has(client.id)) {
      socket.close(4006, 'Unknown client')
      return
    }
    if (client.skipped) client.skipped.known = true
    if (envelope.type === 'request') this.answer(client, envelope)
    else if (envelope.type === 'response') this.pendingInvokes.settle(client.id, envelope)
    else if (envelope.type === 'sequence_ack') {
      const { lastSeq } = envelope
      // Acknowledgements only move forward. After 20, a late 15 or a second 20 changes nothing.
      if (typeof lastSeq !== 'number' || lastSeq <= client.lastAckedSeq) return
      client.lastAckedSeq = lastSeq
      dropAcknowledged(client.eventBuffer, lastSeq)
    }
  }

  /**
   * Runs a request and sends exactly one outcome at most: result, error or timeout, whichever is
   * first. A plain value is answered at once; only a promise gets a timer.
   */
  private answer(client: ClientConnection, request: MessageEnvelope): void {
    const { id, channel } = request
    // Held from the start, because a resume may give the record another socket while the handler
    // runs; the answer belongs to the one that asked.
    const { ws } = client
    const response: MessageEnvelope = { id, type: 'response', channel: channel || undefined }
    let timer: NodeJS.Timeout | undefined
    let answered = false
    const send = (outcome: Pick<MessageEnvelope, 'result' | 'error'>): void => {
      // A result that comes after the timeout error ends here.
      if (answered) return
      // Encoded before `answered` is set: if the result cannot be encoded, the throw reaches
      // `fail`, which can then still send an error.
      const frame = encodeFrame({ ...response, ...outcome })
      answered = true
      clearTimeout(timer)
      // After a cut, the client asks anew: nobody would fetch the pieces.
      if (ws.readyState !== WebSocket.OPEN) return
      // A short frame goes out whole even if the client takes pieces, and a long one goes out
      // whole if it does not.
      if (!request.takesPieces || frame.length <= PIECE_LENGTH) return sendFrame(ws, frame)
      const pieces = cutIntoPieces(frame.toString())
      client.waitingAnswers.set(id, pieces)
      sendFrame(ws, encodeFrame({ ...response, pieceCount: pieces.length }))
    }
    const fail = (error: unknown): void => send({ error: toWireError(error) })
    try {
      const result = this.run(client, request)
      if (!(result instanceof Promise)) return send({ result })
      const giveUp = () => {
        // It may be this very call that a question to the user holds up.
        if (this.pendingInvokes.isAskingPersonAt(client.id)) return startTimer()
        // The handler itself is not stopped; only its answer is given up.
        fail(new Error(`Handler timeout: ${channel} (${HANDLER_TIMEOUT_MS}ms)`))
      }
      // Each start overwrites `timer`, so the `clearTimeout` in `send` stops the current one even
      // after several extensions.
      const startTimer = () => void (timer = setTimeout(giveUp, HANDLER_TIMEOUT_MS))
      startTimer()
      // `catch` comes after `then` so that it also covers a throw from `send`, not just a failed
      // handler.
      result.then((value: unknown) => send({ result: value })).catch(fail)
    } catch (error) {
      fail(error)
    }
  }

  private run(client: ClientConnection, request: MessageEnvelope): unknown {
    // For a request in pieces, id, channel and arguments all come from the joined text, not from
    // the frame that announced it.
    const { id: requestId, channel, args } = request.isInPieces ? takeArrived(client, request.id) : request
    if (!channel) throw new CodedError('CHANNEL_NOT_FOUND', 'Missing channel')
    const handler = this.handlers.get(channel)
    if (!handler) throw new CodedError('CHANNEL_NOT_FOUND', `No handler for: ${channel}`)
    const { id: clientId, workspaceId, webContentsId, writer } = client
    const context = { clientId, workspaceId, webContentsId, writer, requestId }
    // Arguments that are not a list count as none.
    return handler(context, ...(Array.isArray(args) ? args : []))
  }

  /**
   * A client that falls silent is first only marked and pinged; misses count from the next round.
   * If the maximum were 3, it would be cut in the fourth round. Any byte in between resets the
   * count.
   */
  private pingClients(): void {
    for (const client of this.clients.values()) {
      if (client.ws.readyState !== WebSocket.OPEN) continue
      if (!client.alive && ++client.missedPongs >= HEARTBEAT_MAX_MISSED) {
        // The 'close' event that follows runs `disconnect`, which retains the client for a resume.
        client.ws.terminate()
        continue
      }
      client.alive = false
      client.ws.ping()
    }
  }
}

function takeArrived(client: ClientConnection, id: string): MessageEnvelope {
  const data = joinPieces(client.arriving, id)
  // Cleared before the checks below, so a request that fails them does not keep its pieces in
  // memory.
  client.arriving = undefined
  // Needed again for the joined text: commas and brackets inside quoted text are not counted, so
  // text carried in strings passes the check on single frames.
  if (holdsTooManyValues(data)) throw new Error('Too many values')
  return decodeFrame(data)
}

function decode(data: Buffer): MessageEnvelope | undefined {
  try {
    return decodeFrame(data)
  } catch {
    return undefined
  }
}

/**
 * Drops the frame silently if the socket is not open. A peer with too much unread data is cut off
 * instead of being sent more.
 */
function sendFrame(socket: WebSocket, frame: string | Buffer): void {
  if (socket.readyState !== WebSocket.OPEN) return
  if (socket.bufferedAmount > MAX_UNREAD_BYTES) socket.terminate()
  // The library writes a text more slowly than its bytes.
  else socket.send(typeof frame === 'string' ? Buffer.from(frame) : frame, { binary: false })
}

/**
 * Values of the wrong type become null or undefined instead of failing the handshake. `resume`
 * compares the same normalised values, so a missing workspace matches a missing one.
 */
function identityOf({
  workspaceId,
  webContentsId,
  writer,
}: MessageEnvelope): Pick<ClientConnection, 'workspaceId' | 'webContentsId' | 'writer'> {
  return {
    workspaceId: typeof workspaceId === 'string' ? workspaceId : null,
    webContentsId: typeof webContentsId === 'number' ? webContentsId : null,
    writer: typeof writer === 'string' && writer ? writer : undefined,
  }
}

/**
 * Keeps the code of any Error that has a usable one, such as `ENOENT` from Node. An empty string,
 * or a thrown value that is not an Error, gives `HANDLER_ERROR`.
 */
function toWireError(error: unknown): WireError {
  const code = error instanceof Error && 'code' in error ? error.code : undefined
  const usable = typeof code === 'number' || (typeof code === 'string' && code !== '')
  return { code: usable ? code : 'HANDLER_ERROR', message: errorText(error) }
}

/** The host's callbacks run inside socket events, where a throw would end the process. */
function shielded(callback: () => void): void {
  try {
    callback()
  } catch (error) {
    log.error('Connection callback failed', { message: errorText(error) })
  }
}

/**
 * Returns the function that stops the counting. Exactly `limit` bytes still pass; the callback
 * runs for each chunk beyond that.
 */
function limitBytes({ socket }: IncomingMessage, limit: number, onExceeded: () => void): () => void {
  let received = 0
  const count = (chunk: Buffer): void => {
    received += chunk.length
    if (received > limit) onExceeded()
  }
  socket.on('data', count)
  return () => socket.off('data', count)
}

const answerUpgradeRequired: RequestListener = (_request, response) => {
  response.writeHead(426, { 'Content-Type': 'text/plain' }).end('Upgrade Required')
}
