import { withTimeLimit } from '@lumet/core/time-limit'
import { setTimeout as sleep } from 'node:timers/promises'
import { errorLine } from '../text/channel-log'
import type { StreamClient } from './stream-client'

const CONNECT_TIMEOUT_MS = 10_000
const HEARTBEAT_INTERVAL_MS = 20_000
const MAX_HEARTBEAT_MISSES = 2
const INITIAL_RECONNECT_DELAY_MS = 1000
const MAX_RECONNECT_DELAY_MS = 30_000

/** Keeps one healthy client connected. A failing one is replaced only when its successor is up. */
export class BrimfelConnectionManager {
  private active: StreamClient | undefined
  /** The platform may give a connection up in the moment in which it opens. */
  private readonly failed = new WeakSet<StreamClient>()
  /** Ends with `stop`, and with it all that was begun. */
  private life: AbortController | undefined
  private isReconnecting = false
  private heartbeat: NodeJS.Timeout | undefined
  private heartbeatMisses = 0

  constructor(
    private readonly createClient: () => StreamClient,
    private readonly log: (text: string) => void,
  ) {}

  async start(): Promise<void> {
    if (this.life) return
    const life = (this.life = new AbortController())
    this.isReconnecting = false
    try {
      this.adopt(await this.connectClient(life.signal))
    } catch (error) {
      if (this.life === life) this.stop()
      throw error
    }
  }

  stop(): void {
    this.life?.abort()
    this.life = undefined
    clearInterval(this.heartbeat)
    this.active?.disconnect()
    this.active = undefined
  }

  noteActivity(client: StreamClient): void {
    if (client === this.active) this.heartbeatMisses = 0
  }

  /** For a client that fails. Those that were replaced already are no matter. */
  requestReconnect(client: StreamClient, reason: string): void {
    this.failed.add(client)
    if (!this.life || client !== this.active || this.isReconnecting) return
    this.isReconnecting = true
    void this.reconnect(client, reason, this.life.signal)
  }

  private async reconnect(previous: StreamClient, reason: string, signal: AbortSignal) {
    for (let delay = INITIAL_RECONNECT_DELAY_MS; !signal.aborted;) {
      try {
        const client = await this.connectClient(signal)
        this.isReconnecting = false
        this.adopt(client)
        return previous.disconnect()
      } catch (error) {
        if (signal.aborted) return
        this.log(`${reason}: ${errorLine(error, 200)}`)
        await sleep(delay, undefined, { signal, ref: false }).catch(() => {})
        delay = Math.min(delay * 2, MAX_RECONNECT_DELAY_MS)
      }
    }
  }

  /** Gives a new client that is connected. */
  private async connectClient(signal: AbortSignal): Promise<StreamClient> {
    const client = this.createClient()
    try {
      await withTimeLimit(CONNECT_TIMEOUT_MS, signal, (giveUp) => {
        const ended = new Promise<never>((_resolve, reject) => {
          giveUp.addEventListener('abort', () =>
            reject(
              new Error(
                signal.aborted
                  ? 'Brimfel connection manager stopped.'
                  : 'Timed out connecting to Brimfel Stream.',
              ),
            ),
          )
        })
        return Promise.race([client.connect(), ended])
      })
      return client
    } catch (error) {
      client.disconnect()
      throw error
    }
  }

  private adopt(client: StreamClient) {
    this.active = client
    this.heartbeatMisses = 0
    clearInterval(this.heartbeat)
    this.heartbeat = setInterval(() => {
      if (++this.heartbeatMisses > MAX_HEARTBEAT_MISSES) this.requestReconnect(client, 'heartbeat timeout')
      else if (!client.isOpen) this.requestReconnect(client, 'socket is not open')
      else client.ping()
    }, HEARTBEAT_INTERVAL_MS).unref()
    // It may have been lost between its opening and now.
    if (!client.isOpen || this.failed.has(client)) this.requestReconnect(client, 'socket closed')
  }
}
