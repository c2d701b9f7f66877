import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { WebSocket } from 'ws'

const PING_MS = 20_000
const FIRST_PAUSE_MS = 1000
const MAX_PAUSE_MS = 30_000

export interface StreamClientOptions {
  streamUrl: string
  getToken: () => Promise<string>
  onFrame: (client: StreamClient, raw: Buffer) => void
  /** The platform has answered a ping. */
  onPong?: (client: StreamClient) => void
  onClosed?: (client: StreamClient) => void
  /** Whether the client pings, and connects again, by itself. */
  keepsItselfAlive: boolean
}

/** One connection to the platform's message stream. Once disconnected, it stays so. */
export class StreamClient {
  private socket: WebSocket | undefined
  private readonly ended = new AbortController()
  private pings: NodeJS.Timeout | undefined

  constructor(private readonly options: StreamClientOptions) {}

  get isOpen(): boolean {
    return this.socket?.readyState === WebSocket.OPEN
  }

  /** Completes when the stream is open. */
  async connect(): Promise<void> {
    const { signal } = this.ended
    const { streamUrl, getToken, onFrame, onPong, onClosed, keepsItselfAlive } = this.options
    const token = await getToken()
    signal.throwIfAborted()
    const socket = new WebSocket(streamUrl, { headers: { 'x-acs-brimfel-access-token': token } })
    this.socket = socket
    // A "close" follows on every error.
    socket.on('error', () => {})
    socket.on('message', (raw) => onFrame(this, raw as Buffer))
    socket.on('pong', () => onPong?.(this))
    await once(socket, 'open', { signal })
    socket.on('close', () => {
      clearInterval(this.pings)
      if (signal.aborted) return
      onClosed?.(this)
      if (keepsItselfAlive) void this.connectAgain()
    })
    if (keepsItselfAlive) this.pings = setInterval(() => this.ping(), PING_MS).unref()
  }

  private async connectAgain() {
    const { signal } = this.ended
    for (let pause = FIRST_PAUSE_MS; !signal.aborted; pause = Math.min(pause * 2, MAX_PAUSE_MS)) {
      try {
        await sleep(pause, undefined, { signal, ref: false })
        return await this.connect()
      } catch {
        // Whatever it was, the next attempt may go better.
      }
    }
  }

  ping(): void {
    if (this.isOpen) this.socket!.ping()
  }

  /** Otherwise the platform sends the message again. */
  acknowledge(messageId: string): void {
    if (!this.isOpen) return
    this.socket!.send(JSON.stringify({ code: 200, headers: { messageId }, message: 'ok' }))
  }

  disconnect(): void {
    this.ended.abort()
    clearInterval(this.pings)
    this.socket?.close()
  }
}
