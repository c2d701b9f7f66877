/*
 * Carries calls, events and server requests over one socket at a time, and replaces that socket
 * when it fails. `invoke` sends at once on an open line or waits for the attempt in flight; the
 * request then stays in `pending` under its id until a response, a timeout or a cut settles it. An
 * attempt runs from `connect` through the handshake to its acknowledgement, and nothing counts as
 * connected before that. Every end of a socket that is still in use comes to `onDisconnect`, which
 * fails what was open and plans the next attempt. The client id and the last sequence number are
 * saved before each reset, so that the next handshake can ask for the same identity.
 */
import { errorText } from '@lumet/core/error-text'
import { SERVER_INFO } from '@lumet/shared/protocol/contracts/server-info'
import { WORKSPACES } from '@lumet/shared/protocol/contracts/workspaces'
import {
  CONNECTION_LOST,
  RECONNECTED_CHANNEL,
  type TransportCloseInfo,
  type TransportConnectionState,
  type TransportMode,
} from '@lumet/shared/protocol/connection-state'
import {
  MAX_REQUEST_BYTES,
  PROTOCOL_VERSION,
  REQUEST_TIMEOUT_MS,
  SEQUENCE_ACK_INTERVAL_MS,
  type MessageEnvelope,
  type WireError,
} from '@lumet/shared/protocol/envelope'
import { CodedError, type CapabilityHandler, type RpcClient } from '@lumet/shared/protocol/rpc-contracts'
import { callEach } from './call-each'
import {
  SOCKET_OPEN,
  TEXT_CODEC,
  type ClientSocket,
  type ClientSocketConstructor,
  type MessageCodec,
} from './client-socket'
import {
  classifyErrorKindFromCloseCode,
  classifyErrorKindFromCode,
  ConnectionError,
} from './connection-error'
import { LineWatch } from './line-watch'
import {
  ANSWER_PIECE_CHANNEL,
  callForPieces,
  cutIntoPieces,
  PIECE_LENGTH,
  PieceTurns,
  REQUEST_PIECE_CHANNEL,
} from './long-messages'
import { ToldConnectionState } from './told-connection-state'
import { UnansweredCalls, type SentCall } from './unanswered-calls'

export interface WsRpcClientOptions {
  /**
   * Where the client starts. A successful switch of workspace replaces it for later handshakes.
   */
  workspaceId?: string
  webContentsId?: number
  /** Who sits there, for servers on which several people work. */
  writer?: string
  token?: string
  /** Server requests that this client answers. */
  clientCapabilities?: string[]
  /**
   * Milliseconds without progress, not since the call: the time is extended while data still
   * leaves or while a server request is being answered here.
   */
  requestTimeout?: number
  /**
   * Caps the growing delay, and is itself the delay once the server has announced its end.
   */
  maxReconnectDelay?: number
  autoReconnect?: boolean
  /**
   * Covers the opening of the socket and the handshake together.
   */
  connectTimeout?: number
  /** Channels whose long requests and answers others may overtake on the way. */
  overtakable?: string[]
  /** Only labels the connection state. */
  mode?: TransportMode
  /** The runtime's own by default; Node 20 has none. */
  WebSocket?: ClientSocketConstructor
  /** What that socket takes and gives; texts by default. */
  codec?: MessageCodec
}

type Callback = (...args: unknown[]) => void

/**
 * What `call` keeps of a sent request. The timer is replaced when the time is extended, so it must
 * be read from here when it is cleared.
 */
interface PendingCall extends SentCall {
  resolve: (result: unknown) => void
  reject: (error: Error) => void
  timer: ReturnType<typeof setTimeout>
}

/**
 * A connection that ends sooner does not reset the delay, so a server that admits and drops the
 * client at once is not asked every second.
 */
const STABLE_CONNECTION_MS = 10_000

/**
 * One connection to an RPC server, in a page's bridge or in Node. It comes back by itself after a cut and
 * resumes its identity, so that the server sends what was missed.
 */
export class WsRpcClient implements RpcClient {
  private ws: ClientSocket | undefined
  private readonly pending = new Map<string, PendingCall>()
  /**
   * Calls that ended by timeout or cut without an answer. The same call made again goes out under
   * its former id, so a late answer to the first settles the second.
   */
  private readonly unanswered = new UnansweredCalls()
  /** Ends when the last long request has left. */
  private longRequests: Promise<unknown> = Promise.resolve()
  private readonly answerTurns = new PieceTurns()
  private readonly listeners = new Map<string, Set<Callback>>()
  private readonly capabilityHandlers = new Map<string, CapabilityHandler>()
  private readonly anyEventListeners = new Set<(channel: string, ...args: unknown[]) => void>()
  /**
   * Set from the acknowledgement until the line ends. `takeSnapshot` relies on its being empty
   * during an attempt.
   */
  private clientId: string | undefined
  private serverVersion: string | undefined
  private serverChannels: ReadonlySet<string> | undefined
  private connected = false
  private reconnectAttempt = 0
  /**
   * Zero means that no numbered event has come, and then nothing is acknowledged.
   */
  private lastSeenSeq = 0
  private readonly line = new LineWatch()
  /** Requests of the server that are answered here, such as a question to the user. */
  private answering = 0
  /** Identity to ask for in the next handshake. */
  private pendingReconnect: { clientId: string; lastSeq: number } | undefined
  /**
   * Tells `onDisconnect` that the close was asked for by `reconnectNow`, so that it connects at
   * once instead of after a delay.
   */
  private manualReconnectRequested = false
  private ackTimer: ReturnType<typeof setInterval> | undefined
  /**
   * Also the sign that the client is in the pause between two attempts, so it is set back to
   * undefined whenever a new attempt begins.
   */
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined
  private connectTimer: ReturnType<typeof setTimeout> | undefined
  private backoffResetTimer: ReturnType<typeof setTimeout> | undefined
  private destroyed = false
  /** It announced its end, and has not answered since. Most come back: after an update, or with the machine. */
  private serverEnded = false
  /**
   * The first known cause of a failure. It survives the close that follows and is cleared when an
   * attempt starts or succeeds.
   */
  private connectError: ConnectionError | undefined
  /** Calls that wait for the attempt in flight; undefined when there is none. */
  private waiting: ((error?: Error) => void)[] | undefined
  private readonly state: ToldConnectionState
  private readonly codec: MessageCodec
  private workspaceId: string | undefined

  constructor(
    private readonly url: string,
    private readonly options: WsRpcClientOptions = {},
  ) {
    this.workspaceId = options.workspaceId
    this.codec = options.codec ?? TEXT_CODEC
    this.state = new ToldConnectionState(this.mode, url)
  }

  get isConnected(): boolean {
    return this.connected
  }

  /**
   * Begins a new attempt and abandons whatever was there. Calls already sent fail, while calls
   * that still wait for a connection are carried over to this attempt.
   */
  connect(): void {
    if (this.destroyed) return
    // Must come before `clientId` is cleared, or the client would return as a stranger.
    this.takeSnapshot()
    this.manualReconnectRequested = false
    this.connected = false
    this.clientId = undefined
    this.failPending(new CodedError(CONNECTION_LOST, 'Connection lost'))
    this.connectError = undefined
    // Keeps the callers of an abandoned attempt that is replaced before it ended.
    this.waiting ??= []
    clearTimeout(this.reconnectTimer)
    this.reconnectTimer = undefined
    this.state.change({
      status: this.reconnectAttempt > 0 || this.pendingReconnect ? 'reconnecting' : 'connecting',
      attempt: this.reconnectAttempt,
      nextRetryInMs: undefined,
      lastError: undefined,
    })
    this.dropSocket()
    clearTimeout(this.connectTimer)
    const { connectTimeout = 10_000 } = this.options
    // The acknowledgement clears this timer through `stopTimers`; the mere opening of the socket
    // does not.
    this.connectTimer = setTimeout(() => {
      const message = `Connection timeout after ${connectTimeout}ms`
      // Before the close, so that `onDisconnect` finds the timeout as the cause and keeps it
      // rather than deriving one from the close code.
      this.failAttempt(new ConnectionError('timeout', message, 'HANDSHAKE_TIMEOUT'))
      this.ws?.close()
    }, connectTimeout)
    this.createWebSocket()
  }

  invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    // A socket that closes tells of it only later, and whoever tries a failed call again would try for ever meanwhile.
    if (this.connected && this.ws?.readyState === SOCKET_OPEN) return this.call(channel, args)
    return this.ensureConnected(channel).then(() => this.call(channel, args))
  }

  on(channel: string, callback: Callback): () => void {
    const callbacks = this.listeners.get(channel) ?? new Set()
    this.listeners.set(channel, callbacks.add(callback))
    return () => {
      callbacks.delete(callback)
      // Calling an old unsubscribe twice must do no harm: its set is empty by then, but a newer
      // set may stand under the same channel and has to stay.
      if (callbacks.size === 0 && this.listeners.get(channel) === callbacks) this.listeners.delete(channel)
    }
  }

  onAnyEvent(callback: (channel: string, ...args: unknown[]) => void): () => void {
    this.anyEventListeners.add(callback)
    return () => void this.anyEventListeners.delete(callback)
  }

  /**
   * There is one handler per channel, and a later one replaces it. `forOthers` serves when the
   * server runs in remote mode, and is the same handler unless given.
   */
  handleCapability(channel: string, handler: CapabilityHandler, forOthers = handler): void {
    this.capabilityHandlers.set(channel, this.mode === 'remote' ? forOthers : handler)
  }

  /** Every channel counts as available until a server has told which ones it has. */
  isChannelAvailable(channel: string): boolean {
    return this.serverChannels?.has(channel) ?? true
  }

  getServerVersion(): string | undefined {
    return this.serverVersion
  }

  getConnectionState(): TransportConnectionState {
    return this.state.get()
  }

  onConnectionStateChanged(callback: (state: TransportConnectionState) => void): () => void {
    return this.state.follow(callback)
  }

  /** Tells the listeners that the connection is back, and whether what they show may be stale. */
  emitReconnected(isStale: boolean): void {
    this.emit(RECONNECTED_CHANNEL, [isStale])
  }

  /**
   * Skips the pause. With a socket at hand it only closes it and leaves the connecting to
   * `onDisconnect`; without one, or when closing throws, it connects itself.
   */
  reconnectNow(): void {
    if (this.destroyed) return
    this.takeSnapshot()
    clearTimeout(this.reconnectTimer)
    this.reconnectTimer = undefined
    this.connectError = undefined
    if (this.ws) {
      // Set before the close, since a socket may report its end within that very call.
      this.manualReconnectRequested = true
      try {
        this.ws.close()
        return
      } catch {
        this.manualReconnectRequested = false
      }
    }
    this.state.change({
      status: 'reconnecting',
      attempt: this.reconnectAttempt,
      nextRetryInMs: undefined,
    })
    this.connect()
  }

  destroy(): void {
    if (this.destroyed) return
    // Comes first, so that a caller or listener told of the end below cannot start a new
    // connection.
    this.destroyed = true
    this.connected = false
    this.stopTimers()
    clearTimeout(this.reconnectTimer)
    this.manualReconnectRequested = false
    this.pendingReconnect = undefined
    const error = new Error('Client destroyed')
    this.endWait(error)
    this.failPending(error)
    this.anyEventListeners.clear()
    this.dropSocket()
    this.state.change({
      status: 'disconnected',
      lastError: { kind: 'unknown', message: error.message, code: 'CLIENT_DESTROYED' },
      nextRetryInMs: undefined,
    })
  }

  /**
   * Sends one request and settles with its answer. A message that does not leave is rejected at
   * once and never enters `pending`.
   */
  private call(channel: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const takesPieces = this.options.overtakable?.includes(channel) || undefined
      // The pieces of a late answer to the first call must not mix with those of the second.
      const id = (!takesPieces && this.unanswered.take(channel, args)) || crypto.randomUUID()
      const request = this.codec.encode({ id, type: 'request', channel, args, takesPieces })
      // The server would end the connection, and all other calls with it.
      if (exceedsLimit(request)) return reject(new Error(`Too large to send in one message: ${channel}`))
      // Runs at once for a request sent whole, and after the last piece for one sent in pieces, so
      // the timeout does not include the sending of the pieces.
      const send = (message: string | Uint8Array) => {
        if (!this.trySend(message)) return reject(notConnected(channel))
        const { requestTimeout = REQUEST_TIMEOUT_MS } = this.options
        // Checks on ringing whether the time is really up. With a limit of 30 s and `lastLeftAt`
        // 12 s ago, it sets itself again for the remaining 18 s; while a server request is being
        // answered it waits a full 30 s more.
        const giveUp = () => {
          // The server may wait for that answer before it gives its own.
          const since = this.answering > 0 ? Date.now() : this.line.lastLeftAt
          const rest = since + requestTimeout - Date.now()
          if (rest > 0) return void (pending.timer = setTimeout(giveUp, rest))
          this.unanswered.add(id, pending)
          this.pending.delete(id)
          // Bears the same code as a cut, so callers that go by the code treat both alike.
          reject(new CodedError(CONNECTION_LOST, `Request timeout: ${channel} (${requestTimeout}ms)`))
        }
        const timer = setTimeout(giveUp, requestTimeout)
        const pending: PendingCall = { channel, args, length: request.length, resolve, reject, timer }
        this.pending.set(id, pending)
      }
      if (typeof request !== 'string' || !this.goesInPieces(channel, request)) return send(request)
      // Long requests go one after another, so that their pieces do not compete. Each piece is a
      // call of its own with its own id, and names the id of the whole.
      const left = this.longRequests.then(() =>
        callForPieces(cutIntoPieces(request), (piece) => this.call(REQUEST_PIECE_CHANNEL, [id, piece])),
      )
      // A failed request must not hold up the next one; its own caller hears of it through the
      // `reject` below.
      this.longRequests = left.catch(() => {})
      left.then(
        () => send(this.codec.encode({ id, type: 'request', channel, isInPieces: true, takesPieces })),
        reject,
      )
    })
  }

  /**
   * Unlike `isChannelAvailable`, this takes an unknown list of channels as a no: a server that has
   * not told that it accepts pieces gets the request whole.
   */
  private goesInPieces(channel: string, request: string): boolean {
    const { overtakable = [] } = this.options
    const isLong = request.length > PIECE_LENGTH && overtakable.includes(channel)
    return isLong && this.serverChannels?.has(REQUEST_PIECE_CHANNEL) === true
  }

  /**
   * Without the option, the start of the address decides. A `wss:` address on this machine
   * therefore counts as remote. Line checks and the choice of capability handler depend on it.
   */
  private get mode(): TransportMode {
    const isLocal = this.url.startsWith('ws://127.0.0.1') || this.url.startsWith('ws://localhost')
    return this.options.mode ?? (isLocal ? 'local' : 'remote')
  }

  private createWebSocket(): void {
    const Socket = this.options.WebSocket ?? globalThis.WebSocket
    let socket: ClientSocket
    try {
      socket = new Socket(this.url)
    } catch (error) {
      // An address that the runtime refuses will not get better: no retry.
      clearTimeout(this.connectTimer)
      this.failAttempt(new ConnectionError('unknown', errorText(error), 'INVALID_URL'))
      return
    }
    this.ws = socket
    // Late events of a replaced socket would otherwise end or confuse the connection that took its
    // place.
    const whileCurrent =
      <E>(react: (event: E) => void) =>
      (event: E) => {
        if (this.ws === socket) react(event)
      }
    socket.onopen = whileCurrent(() => this.sendHandshake())
    socket.onmessage = whileCurrent(({ data }: { data: unknown }) => this.onMessage(data))
    socket.onclose = whileCurrent((close: { code: number; reason: string; wasClean: boolean }) =>
      this.onDisconnect(close),
    )
    socket.onerror = whileCurrent((event: { message?: string; error?: { message?: string } }) => {
      // An earlier cause is kept, and on a working connection the close that follows says enough.
      if (this.connected || this.connectError) return
      const detail = event.message || event.error?.message
      const message = detail ? `WebSocket error: ${detail}` : 'WebSocket error during connection setup'
      // Waiting calls fail with it at the close that follows.
      this.connectError = new ConnectionError('network', message, 'WS_ERROR')
      this.publishFailure(this.connectError)
    })
  }

  /** Lets go of the socket: none of its later events is acted on. */
  private dropSocket(): void {
    const socket = this.ws
    // Cleared before the close, so that even an event sent from within `close` finds the socket no
    // longer current.
    this.ws = undefined
    try {
      socket?.close()
    } catch {
      // It is closed or broken, which is all the same here.
    }
  }

  private sendHandshake(): void {
    const { webContentsId, writer, token, clientCapabilities } = this.options
    // Read but not cleared here. The acknowledgement does that, so an attempt that fails leaves
    // the identity for the next one.
    const resumed = this.pendingReconnect
    const handshake: MessageEnvelope = {
      id: crypto.randomUUID(),
      type: 'handshake',
      protocolVersion: PROTOCOL_VERSION,
      workspaceId: this.workspaceId,
      webContentsId,
      writer,
      token,
      clientCapabilities: clientCapabilities?.length ? clientCapabilities : undefined,
      reconnectClientId: resumed?.clientId,
      lastSeq: resumed?.lastSeq,
    }
    this.trySend(this.codec.encode(handshake))
  }

  /**
   * Waits for the attempt in flight, or starts one if there is none. During the ordinary pause it
   * fails at once with the last cause.
   */
  private async ensureConnected(channel: string): Promise<void> {
    if (this.destroyed) throw new Error(`Client destroyed (channel: ${channel})`)
    if (!this.waiting) {
      // Calls are not held across the pause between two attempts. After a server's end that is long, so they try at once.
      if (this.reconnectTimer !== undefined && !this.serverEnded)
        throw this.connectError ?? notConnected(channel)
      this.connect()
    }
    await new Promise<void>((resolve, reject) => {
      // `connect` can fail before it returns, for example on an address that the runtime refuses.
      // Then nobody would end this wait, so it is rejected here.
      if (this.waiting) this.waiting.push((error) => (error ? reject(error) : resolve()))
      else reject(this.connectError ?? notConnected(channel))
    })
    // This runs a moment after the wait has ended, and the line may have broken again in between.
    if (!this.connected) throw notConnected(channel)
  }

  /**
   * Without an error the waiting calls go ahead. The list is given up first, which marks the
   * attempt as over.
   */
  private endWait(error?: Error): void {
    const waiting = this.waiting ?? []
    this.waiting = undefined
    for (const end of waiting) end(error)
  }

  /**
   * Ends the wait of the callers but neither closes the socket nor plans a retry; both belong to
   * the close.
   */
  private failAttempt(error: ConnectionError): void {
    this.connectError = error
    this.publishFailure(error)
    this.endWait(error)
  }

  private publishFailure(error: ConnectionError): void {
    this.state.change({ status: 'failed', lastError: error.toState(), attempt: this.reconnectAttempt })
  }

  /**
   * True means that the socket took the message, not that it arrived.
   */
  private trySend(message: string | Uint8Array): boolean {
    if (this.ws?.readyState !== SOCKET_OPEN) return false
    try {
      this.ws.send(message)
      return true
    } catch {
      return false
    }
  }

  /**
   * Runs at each acknowledgement interval on a remote line. The amount still buffered lets a slow
   * upload be told from a line on which nothing moves.
   */
  private checkLine(): void {
    const state = this.line.check(this.ws?.bufferedAmount ?? 0)
    if (state === 'to be asked') {
      const channel = SERVER_INFO.getServerHomeDir.channel
      // Not entered in `pending`: the answer finds no call and is dropped, but its arrival has
      // been noted as a sign of life by then.
      this.trySend(this.codec.encode({ id: crypto.randomUUID(), type: 'request', channel, args: [] }))
    }
    if (state === 'lost') {
      // The close event of a dead line may be long in coming, so the socket is let go and its end
      // is played here with 1006, the code for an abnormal closure.
      this.dropSocket()
      this.onDisconnect({ code: 1006, reason: 'The server is silent', wasClean: false })
    }
  }

  private onMessage(message: unknown): void {
    // Before decoding, so that an unreadable message also proves the line alive.
    this.line.noteSign()
    let envelope: MessageEnvelope
    try {
      envelope = this.codec.decode(message)
    } catch {
      return
    }
    switch (envelope.type) {
      case 'handshake_ack':
        return this.onAcknowledged(envelope)
      case 'response':
        return this.onResponse(envelope)
      case 'event':
        return this.onEvent(envelope)
      case 'request':
        // Not awaited: a handler may ask the user, and other messages must get through meanwhile.
        if (envelope.channel) void this.onServerRequest(envelope, envelope.channel)
        return
      case 'error': {
        const { code, message } = envelope.error!
        if (message)
          this.failAttempt(new ConnectionError(classifyErrorKindFromCode(code), message, String(code)))
        return
      }
    }
  }

  private onAcknowledged(ack: MessageEnvelope): void {
    // Has to be read before the next line clears it; it decides whether listeners are told of a
    // return.
    const wasReconnect = this.pendingReconnect !== undefined
    this.pendingReconnect = undefined
    this.clientId = ack.clientId
    this.serverVersion = ack.serverVersion
    this.serverChannels = ack.registeredChannels && new Set(ack.registeredChannels)
    this.connected = true
    this.serverEnded = false
    this.connectError = undefined
    // The identity was not resumed, so the old number means nothing to this connection.
    if (!ack.reconnected) this.lastSeenSeq = 0
    // Ends the connect timer, and must come before the two timers below are set.
    this.stopTimers()
    this.backoffResetTimer = setTimeout(() => (this.reconnectAttempt = 0), STABLE_CONNECTION_MS)
    this.ackTimer = setInterval(() => {
      this.acknowledgeEvents()
      if (this.mode === 'remote') this.checkLine()
    }, SEQUENCE_ACK_INTERVAL_MS)
    // The lead is positive when the server's clock is ahead: ten minutes give 600 000. Without a
    // `serverTime` the field is left out of the change.
    this.state.change({
      status: 'connected',
      attempt: 0,
      ...(ack.serverTime && { serverAheadMs: ack.serverTime - Date.now() }),
      serverTimeZone: ack.serverTimeZone,
      nextRetryInMs: undefined,
      lastError: undefined,
      lastClose: undefined,
    })
    this.endWait()
    if (wasReconnect) this.emitReconnected(!ack.reconnected || ack.stale === true)
  }

  private acknowledgeEvents(): void {
    if (!this.connected || this.lastSeenSeq === 0) return
    const id = crypto.randomUUID()
    this.trySend(this.codec.encode({ id, type: 'sequence_ack', lastSeq: this.lastSeenSeq }))
  }

  /**
   * A response whose id is not pending is ignored, such as the answer to a question from
   * `checkLine` or one that came after the timeout.
   */
  private onResponse({ id, result, error, pieceCount }: MessageEnvelope): void {
    const call = this.pending.get(id)
    if (!call) return
    this.pending.delete(id)
    clearTimeout(call.timer)
    // Only the count has come. The call has left `pending` and has no timer now, but each piece is
    // fetched by a call with its own timeout, and a failure there rejects it.
    if (pieceCount !== undefined)
      return void this.askForAnswer(id, pieceCount).then(call.resolve, call.reject)
    if (error) return call.reject(toCodedError(error))
    // Before resolving, so that a cut right after the switch already resumes under the new
    // workspace.
    if (call.channel === WORKSPACES.switchWorkspace.channel) this.followWorkspace(result)
    call.resolve(result)
  }

  /**
   * For a count of 3 it asks for the places 0, 1 and 2 and joins them in that order. The joined
   * text is itself an envelope, which holds the result or an error.
   */
  private async askForAnswer(id: string, pieceCount: number): Promise<unknown> {
    const places = Array.from({ length: pieceCount }, (_, index) => index)
    const ask = (index: number) => this.call(ANSWER_PIECE_CHANNEL, [id, index])
    const pieces = await callForPieces(places, ask, this.answerTurns)
    const { result, error } = TEXT_CODEC.decode(pieces.join(''))
    if (error) throw toCodedError(error)
    return result
  }

  /** The server now knows this client under another workspace, and resumes it only under that one. */
  private followWorkspace(switched: unknown): void {
    const { workspaceId } = (switched ?? {}) as { workspaceId?: unknown }
    if (typeof workspaceId === 'string') this.workspaceId = workspaceId
  }

  private onEvent({ channel, args = [], seq }: MessageEnvelope): void {
    if (typeof seq === 'number') {
      const expected = this.lastSeenSeq + 1
      // The first number may be anything. After 4, a 7 is reported as a gap (expected 5) and still
      // delivered, and counting goes on from 7.
      if (expected > 1 && seq > expected) {
        console.warn(`[WsRpc] Sequence gap: expected ${expected}, got ${seq}`)
      }
      this.lastSeenSeq = seq
    }
    if (!channel) return
    if (channel === SERVER_INFO.onServerShuttingDown.channel) {
      // Set while the line still stands, so that the close that follows already chooses the long
      // delay.
      this.serverEnded = true
      this.state.change({
        status: 'disconnected',
        lastError: { kind: 'server', message: 'Server is shutting down', code: 'SERVER_SHUTDOWN' },
      })
    }
    this.emit(channel, args)
    callEach(this.anyEventListeners, channel, ...args)
  }

  private emit(channel: string, args: unknown[]): void {
    callEach(this.listeners.get(channel) ?? [], ...args)
  }

  private async onServerRequest({ id, args = [] }: MessageEnvelope, channel: string): Promise<void> {
    const response: MessageEnvelope = { id, type: 'response', channel }
    const handler = this.capabilityHandlers.get(channel)
    let answer: string | Uint8Array
    // While this is above zero, the client's own calls do not time out.
    this.answering++
    try {
      if (!handler) throw new CodedError('CHANNEL_NOT_FOUND', `No handler for: ${channel}`)
      // Encoding stands inside the `try`, so a result that cannot be encoded is answered as an
      // error instead of leaving the server without a word.
      answer = this.codec.encode({ ...response, result: await handler(...args) })
    } catch (error) {
      const code = handler ? 'HANDLER_ERROR' : 'CHANNEL_NOT_FOUND'
      answer = this.codec.encode({ ...response, error: { code, message: errorText(error) } })
    } finally {
      this.answering--
    }
    this.trySend(answer)
  }

  /**
   * Does nothing without a client id, so an attempt that never got one cannot overwrite the
   * identity saved before.
   */
  private takeSnapshot(): void {
    if (this.clientId) this.pendingReconnect = { clientId: this.clientId, lastSeq: this.lastSeenSeq }
  }

  /**
   * Brings the client to rest after the end of a socket, then goes on in one of two ways: at once
   * after `reconnectNow`, otherwise after a delay, unless `autoReconnect` is false.
   */
  private onDisconnect({ code, reason, wasClean }: TransportCloseInfo): void {
    this.takeSnapshot()
    const manual = this.manualReconnectRequested
    const wasConnected = this.connected
    this.manualReconnectRequested = false
    this.connected = false
    this.clientId = undefined
    this.ws = undefined
    this.stopTimers()

    const lastClose: TransportCloseInfo = { wasClean }
    if (Number.isFinite(code)) lastClose.code = code
    if (reason) lastClose.reason = reason
    const kind = classifyErrorKindFromCloseCode(code)
    // A cause already known, such as a timeout, is more precise than the code of the close that it
    // led to.
    if (!this.connectError && kind !== 'unknown') {
      this.connectError = new ConnectionError(
        kind,
        reason || `Connection closed (${code})`,
        `WS_CLOSE_${code}`,
      )
    }
    // After the handshake, sent calls are open and fail here. Before it, the callers are still
    // waiting for the attempt and get its cause.
    if (wasConnected) {
      this.failPending(new CodedError(CONNECTION_LOST, 'Connection lost'))
      this.state.change({ status: 'disconnected', lastClose, attempt: this.reconnectAttempt })
    } else {
      const error = this.connectError ?? new ConnectionError('unknown', 'Connection lost before handshake')
      this.endWait(error)
      this.state.change({
        status: 'failed',
        lastError: error.toState(),
        lastClose,
        attempt: this.reconnectAttempt,
      })
    }
    // A listener of these changes may have destroyed the client or connected it anew.
    if (this.destroyed || this.ws) return
    if (manual) this.connect()
    else if (this.options.autoReconnect !== false) this.scheduleReconnect()
  }

  private scheduleReconnect(): void {
    const { maxReconnectDelay = 30_000 } = this.options
    // By default 1000, 2000, 4000, 8000 and 16 000 ms, then 30 000, since 32 000 would pass the
    // cap. The count goes up after the delay is taken, so the first wait is the shortest.
    const delay = this.serverEnded
      ? maxReconnectDelay
      : Math.min(1000 * 2 ** this.reconnectAttempt, maxReconnectDelay)
    this.reconnectAttempt++
    this.reconnectTimer = setTimeout(() => this.connect(), delay)
    this.state.change({ status: 'reconnecting', attempt: this.reconnectAttempt, nextRetryInMs: delay })
  }

  private failPending(error: Error): void {
    // Remembered before they fail, so that a repeated call finds its former id.
    for (const [id, call] of this.pending) this.unanswered.add(id, call)
    // A copy, because the map is emptied before anyone is told.
    const calls = [...this.pending.values()]
    this.pending.clear()
    for (const call of calls) {
      clearTimeout(call.timer)
      call.reject(error)
    }
  }

  /** Stops what belongs to one connection; the wait before the next attempt goes on. */
  private stopTimers(): void {
    clearTimeout(this.connectTimer)
    clearTimeout(this.backoffResetTimer)
    clearInterval(this.ackTimer)
  }
}

/**
 * Encodes the text only when its length leaves the matter open. With a limit of 300, a text of 301
 * is surely too large and one of 100 surely fits, while one of 200 has to be measured in bytes.
 */
function exceedsLimit(message: string | Uint8Array): boolean {
  if (message.length > MAX_REQUEST_BYTES) return true
  // A character takes up to three bytes.
  if (typeof message !== 'string' || message.length * 3 <= MAX_REQUEST_BYTES) return false
  return new TextEncoder().encode(message).length > MAX_REQUEST_BYTES
}

function toCodedError({ code, message, data }: WireError): CodedError {
  return new CodedError(code, message, data)
}

/**
 * Has the same code as a connection that broke under a call.
 */
function notConnected(channel: string): Error {
  return new CodedError(CONNECTION_LOST, `Not connected (channel: ${channel})`)
}
