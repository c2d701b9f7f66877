import { errorLine } from '../text/channel-log'

const RETRY_MS = 60_000
const MAX_RETRIES = 10
/** Beyond this, Node's timers fire at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1

/** When a token that lives so much longer is replaced. */
export function refreshDelay(remainingMs: number): number {
  return Math.min(remainingMs * 0.8, Math.max(remainingMs - 30_000, 10_000), LONGEST_TIMER_MS)
}

/** The bot's access token, kept fresh until `stop`. */
export class AccessToken {
  /** Empty until the first fetch. */
  value = ''
  private expiresAt = 0
  private timer: NodeJS.Timeout | undefined
  /** Changes when the channel ends: what was asked for before no longer arms anything. */
  private run = {}

  constructor(
    private readonly request: () => Promise<{ accessToken: string; lifetimeSeconds: number }>,
    private readonly log: (text: string) => void,
    /** Called when the token could not be replaced for ten minutes. */
    private readonly onExhausted: () => void,
  ) {}

  get isExpired(): boolean {
    return Date.now() >= this.expiresAt
  }

  /** When it fails, the old token stays. */
  async fetch(): Promise<void> {
    const { run } = this
    const { accessToken, lifetimeSeconds } = await this.request()
    this.value = accessToken
    this.expiresAt = Date.now() + lifetimeSeconds * 1000
    if (run !== this.run) return
    const delay = refreshDelay(Math.max(0, lifetimeSeconds * 1000))
    if (delay > 0) this.refreshIn(delay, 0)
    else clearTimeout(this.timer)
  }

  stop(): void {
    this.run = {}
    clearTimeout(this.timer)
  }

  private refreshIn(delay: number, retry: number) {
    const { run } = this
    clearTimeout(this.timer)
    const timer = setTimeout(() => {
      this.fetch().catch((error: unknown) => {
        // Somebody else may have got a new token meanwhile, which has its own timer.
        if (run !== this.run || timer !== this.timer) return
        const reason = errorLine(error, 200)
        if (retry === 0) this.log(`Token refresh failed: ${reason}, will retry`)
        else this.log(`Token refresh retry failed (attempt ${retry}): ${reason}`)
        if (retry < MAX_RETRIES) return this.refreshIn(RETRY_MS, retry + 1)
        this.log('FATAL: token refresh exhausted, reconnecting')
        this.onExhausted()
      })
    }, delay)
    timer.unref()
    this.timer = timer
  }
}
