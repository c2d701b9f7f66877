/*
 * Runs one WebSocket connection to the gateway and reports its life through two promises. A HELLO
 * leads to a request for a new or an earlier session; READY or RESUMED then starts the heartbeat
 * and completes the first promise, and the close event stops the timers and completes the second.
 * Events in between go to the caller's handler. The caller's session object is changed in place,
 * so its id and number tell the next socket whether and where to resume.
 */
import { isRecord } from '@lumet/core/is-record'
import { WebSocket } from 'ws'
import { errorLine, logId } from '../text/channel-log'
import { authorization } from './open-api'

const OpCode = {
  DISPATCH: 0,
  HEARTBEAT: 1,
  IDENTIFY: 2,
  RESUME: 6,
  RECONNECT: 7,
  INVALID_SESSION: 9,
  HELLO: 10,
  HEARTBEAT_ACK: 11,
} as const

const CloseCode = { NORMAL: 1000, RECONNECT: 4000, NO_HEARTBEAT: 4001, NOT_READY: 4002 } as const

/** What a socket reports whose line was cut. */
const CUT = 1006

const READY_TIMEOUT_MS = 30_000
const DEFAULT_HEARTBEAT_MS = 45_000
const MIN_HEARTBEAT_MS = 5000

/** What the next socket needs to go on where this one stopped. */
export interface GatewaySession {
  /** Empty when the next socket must begin a new one. */
  id: string
  /** The number of the last event that came. */
  seq: number
}

export interface GatewaySocketOptions {
  accessToken: string
  intents: number
  /** Kept up to date. */
  session: GatewaySession
  onEvent: (type: string, data: unknown) => void
  log: (text: string) => void
}

/** One connection to the gateway, from its greeting to its end. */
export class GatewaySocket {
  /** Completes when events come, and fails when they never will. */
  readonly ready: Promise<void>
  /** Completes when the connection has ended, with whether another should follow. */
  readonly closed: Promise<{ code: number; wantsReconnect: boolean }>
  private readonly socket: WebSocket
  private heartbeatMs = DEFAULT_HEARTBEAT_MS
  private heartbeat: NodeJS.Timeout | undefined
  private lastAck = 0
  private readyTimer: NodeJS.Timeout | undefined
  /** The code that was sent: not every server sends it back. */
  private sentCode: number | undefined
  /** The platform has not said yet whether it takes the session. */
  private isIdentifying = false
  /**
   * Placeholders until the constructor puts the promise's own functions here, which happens before
   * the socket exists.
   */
  private becomeReady = () => {}
  private failReady = (_error: Error) => {}

  constructor(
    url: string,
    private readonly options: GatewaySocketOptions,
  ) {
    const { log } = options
    this.ready = new Promise((resolve, reject) => {
      this.becomeReady = resolve
      this.failReady = reject
    })
    // Marks a failure as handled, since Node may end the process over a rejection nobody listens
    // to. Whoever awaits the promise still gets the error.
    this.ready.catch(() => {})
    this.socket = new WebSocket(url)
    // The 30 seconds cover opening the line, the greeting and the answer to the session request
    // together.
    this.expectReady('READY timeout after 30s')
    this.socket.on('open', () => log('WebSocket connected'))
    this.socket.on('message', (data) => {
      try {
        // What the event handler throws is caught here as well, so one bad event doesn't end the
        // connection.
        this.receive(JSON.parse((data as Buffer).toString()))
      } catch (error) {
        log(`Malformed gateway message: ${errorLine(error, 200)}`)
      }
    })
    this.socket.on('error', (error) => {
      log(`WebSocket error: ${errorLine(error, 200)}`)
      // An error on an open line doesn't fail the wait by itself; the close event or the timer
      // does that.
      if (this.socket.readyState !== WebSocket.OPEN) this.failReady(error)
    })
    this.closed = new Promise((resolve) => {
      this.socket.on('close', (receivedCode) => {
        const code = this.sentCode ?? receivedCode
        log(`WebSocket closed (code=${code})`)
        clearTimeout(this.readyTimer)
        clearInterval(this.heartbeat)
        // What people write while the line is cut reaches only the session that they wrote to.
        const isCut = !this.isIdentifying && (code === CUT || code === CloseCode.NO_HEARTBEAT)
        // A 1006 after READY keeps the id, so the next socket resumes. The same 1006 while the
        // session is still being requested empties it, and the next socket identifies anew.
        if (!isCut && code !== CloseCode.NORMAL && code !== CloseCode.RECONNECT) options.session.id = ''
        // Changes nothing if the promise has settled before.
        this.failReady(new Error(`WebSocket closed before READY (code=${code})`))
        resolve({ code, wantsReconnect: code !== CloseCode.NORMAL })
      })
    })
  }

  close(): void {
    // Comes before the closing, because the first reason given to the promise is the one that
    // stays.
    this.failReady(new Error('Channel disconnected'))
    this.closeWith(CloseCode.NORMAL)
  }

  private closeWith(code: number, reason?: string) {
    // The first code wins: after a READY timeout, a later close() still reports 4002.
    this.sentCode ??= code
    // Emptied now, not at the close event, because the next socket may copy the session before
    // that event comes.
    if (code !== CloseCode.RECONNECT && code !== CloseCode.NO_HEARTBEAT) this.options.session.id = ''
    this.socket.close(code, reason)
  }

  private expectReady(problem: string) {
    // Clears the earlier timer, so the wait after an INVALID_SESSION gets its full 30 seconds.
    clearTimeout(this.readyTimer)
    this.readyTimer = setTimeout(() => {
      this.options.log(`${problem}, closing`)
      this.failReady(new Error(problem))
      this.closeWith(CloseCode.NOT_READY, 'READY timeout')
    }, READY_TIMEOUT_MS)
    this.readyTimer.unref()
  }

  private receive(frame: unknown) {
    if (!isRecord(frame)) throw new Error('not an object')
    const { op, d, s, t } = frame
    const { log, session } = this.options
    if (op === OpCode.HELLO) {
      // A missing interval, zero or something that is no number gives 45000; an interval of 1000
      // is raised to 5000 by the next line.
      const interval = Number(isRecord(d) ? d.heartbeat_interval : 0) || DEFAULT_HEARTBEAT_MS
      this.heartbeatMs = Math.max(interval, MIN_HEARTBEAT_MS)
      this.identify()
    } else if (op === OpCode.DISPATCH) {
      // Stored before the event is handed on, so the number holds even if the handler throws.
      if (typeof s === 'number') session.seq = s
      if (t === 'READY') session.id = isRecord(d) && typeof d.session_id === 'string' ? d.session_id : ''
      if (t === 'READY' || t === 'RESUMED') {
        clearTimeout(this.readyTimer)
        this.isIdentifying = false
        this.startHeartbeat()
        this.becomeReady()
      } else if (typeof t === 'string') this.options.onEvent(t, d)
    } else if (op === OpCode.HEARTBEAT_ACK) {
      this.lastAck = Date.now()
    } else if (op === OpCode.RECONNECT) {
      this.closeWith(CloseCode.RECONNECT)
    } else if (op === OpCode.INVALID_SESSION) {
      log('Server sent INVALID_SESSION, falling back to IDENTIFY')
      // Must be empty before the next call, which would otherwise ask for the refused session
      // again.
      session.id = ''
      this.identify()
      this.expectReady('Timed out waiting for READY')
    }
  }

  private identify() {
    this.isIdentifying = true
    const { accessToken, intents, session, log } = this.options
    const token = authorization(accessToken)
    if (session.id) {
      log(`Sending RESUME (session: ${logId(session.id)})`)
      this.send(OpCode.RESUME, { token, session_id: session.id, seq: session.seq })
    } else {
      this.send(OpCode.IDENTIFY, { token, intents, shard: [0, 1], properties: {} })
    }
  }

  private startHeartbeat() {
    clearInterval(this.heartbeat)
    // Starts the count of silence now. With the initial 0, the first tick would see decades of
    // silence and close the line.
    this.lastAck = Date.now()
    this.heartbeat = setInterval(() => {
      if (this.socket.readyState !== WebSocket.OPEN) return
      const silence = Date.now() - this.lastAck
      // At an interval of 45 s, an acknowledgement 60 s old still lets the next heartbeat go out,
      // while one older than 90 s closes the line with a code that keeps the session.
      if (silence > 2 * this.heartbeatMs) {
        this.options.log(`Heartbeat ACK timeout (${silence}ms), forcing reconnect`)
        this.closeWith(CloseCode.NO_HEARTBEAT)
      } else {
        this.send(OpCode.HEARTBEAT, this.options.session.seq)
      }
    }, this.heartbeatMs)
    this.heartbeat.unref()
  }

  private send(op: number, d: unknown) {
    this.socket.send(JSON.stringify({ op, d }))
  }
}
