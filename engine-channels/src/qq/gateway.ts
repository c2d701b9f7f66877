import { setTimeout as sleepTimer } from 'node:timers/promises'
import { errorLine } from '../text/channel-log'
import { GatewaySocket, type GatewaySession, type GatewaySocketOptions } from './gateway-socket'

const CONNECT_ATTEMPTS = 3
const SHORT_PAUSE_MS = 2000
const MAX_PAUSE_MS = 30_000
const SERIES_PAUSE_MS = 60_000

const sleep = (ms: number) => sleepTimer(ms, undefined, { ref: false })

export interface GatewayOptions extends Pick<GatewaySocketOptions, 'intents' | 'onEvent' | 'log'> {
  fetchToken: () => Promise<void>
  /** Gives the gateway's address and the token, which is fresh. */
  findGateway: () => Promise<{ url: string; accessToken: string }>
  onReady: () => void
  /** 0 for ever. */
  maxReconnectAttempts: number
  /** How many attempts come before a longer pause; 0 for all. */
  maxGwRetries: number
}

/** Keeps the bot connected to the gateway: one socket at a time, and one chain of attempts to get the next. */
export class Gateway {
  isReady = false
  private socket: GatewaySocket | undefined
  private session: GatewaySession = { id: '', seq: 0 }
  /** Changes with every `connect` and `disconnect`; whatever belongs to an older one ends. */
  private life = {}

  constructor(private readonly options: GatewayOptions) {}

  /** Completes when events come. */
  async connect(): Promise<void> {
    const life = this.begin()
    for (let attempt = 1; ; attempt++) {
      try {
        this.requireCurrent(life)
        await this.options.fetchToken()
        return await this.dial(life)
      } catch (error) {
        const reason = errorLine(error, 200)
        if (attempt === CONNECT_ATTEMPTS || life !== this.life) throw new Error(reason, { cause: error })
        this.options.log(`Connect attempt ${attempt} failed: ${reason}, retrying...`)
        await sleep(SHORT_PAUSE_MS)
      }
    }
  }

  disconnect(): void {
    this.begin()
  }

  /** Gives the connection up for a new one. */
  restart(): void {
    void this.reconnect(this.begin(), 1000)
  }

  private begin(): object {
    this.isReady = false
    this.session = { id: '', seq: 0 }
    this.socket?.close()
    this.socket = undefined
    return (this.life = {})
  }

  private requireCurrent(life: object) {
    if (life !== this.life) throw new Error('Channel disconnected')
  }

  private async dial(life: object) {
    const { findGateway, onReady, log, intents, onEvent } = this.options
    this.requireCurrent(life)
    const { url, accessToken } = await findGateway()
    this.requireCurrent(life)
    // An earlier socket may still be closing, and write into its own record.
    const session = (this.session = { ...this.session })
    const socket = new GatewaySocket(url, {
      accessToken,
      intents,
      session,
      log,
      onEvent: (type, data) => {
        if (life === this.life) onEvent(type, data)
      },
    })
    this.socket = socket
    await socket.ready
    this.requireCurrent(life)
    this.isReady = true
    onReady()
    void socket.closed.then(({ wantsReconnect }) => {
      if (life !== this.life) return
      this.isReady = false
      if (wantsReconnect) void this.reconnect(life, 1000)
    })
  }

  private async reconnect(life: object, delay: number) {
    const { log, maxReconnectAttempts: max, maxGwRetries: limit } = this.options
    log(`Reconnecting in ${delay}ms (attempt 0${max > 0 ? `/${max}` : ''})`)
    await sleep(delay)
    for (let attempt = 1; life === this.life; attempt++) {
      if (max > 0 && attempt >= max) return log('RC: reconnect attempts exhausted, giving up')
      const place = limit > 0 ? ((attempt - 1) % limit) + 1 : attempt
      if (await this.tryAgain(life, place)) return
      if (life === this.life && place === limit) {
        log(`RC: exhausted ${limit} reconnect retries, will retry in 60s`)
        await sleep(SERIES_PAUSE_MS)
      }
    }
  }

  /** One attempt of a series, with the pause after it. */
  private async tryAgain(life: object, place: number): Promise<boolean> {
    const { log, fetchToken, maxGwRetries: limit } = this.options
    try {
      await fetchToken()
    } catch {
      log('RC: token refresh failed, retrying...')
      await sleep(SHORT_PAUSE_MS)
      return false
    }
    try {
      await this.dial(life)
      return true
    } catch (error) {
      if (life !== this.life) return false
      const pause = Math.min(1000 * 2 ** place, MAX_PAUSE_MS)
      const count = limit > 0 ? `${place}/${limit}` : place
      log(`RC: ${errorLine(error, 200)} (retry in ${pause}ms, attempt ${count})`)
      if (place !== limit) await sleep(pause)
      return false
    }
  }
}
