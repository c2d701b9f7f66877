import { sessionMetaMapAtom } from '@/atoms/sessions'
import type { SessionRefreshOutcome } from './recovery'
import type { Store } from './root'

/** Tools may work for more than a minute without a word. */
const STALE_THRESHOLD_MS = 120_000
const CHECK_INTERVAL_MS = 30_000

/**
 * Reads sessions anew that are at work and have long been silent: an event may have been lost, or the server have
 * stopped in the middle of a turn, while the connection stayed up.
 */
export class StaleSessionRecovery {
  private readonly lastEventTimes = new Map<string, number>()
  private readonly refreshing = new Set<string>()

  constructor(
    private readonly store: Store,
    private readonly refresh: (sessionId: string) => Promise<SessionRefreshOutcome>,
  ) {}

  /** Gives back its undo. */
  start(): () => void {
    const timer = setInterval(() => void this.check(), CHECK_INTERVAL_MS)
    return () => clearInterval(timer)
  }

  trackSessionActivity(sessionId: string): void {
    this.lastEventTimes.set(sessionId, Date.now())
  }

  private async check(): Promise<void> {
    const now = Date.now()
    for (const { id, isProcessing } of this.store.get(sessionMetaMapAtom).values()) {
      const last = this.lastEventTimes.get(id)
      if (!isProcessing) this.lastEventTimes.delete(id)
      else if (last === undefined) this.lastEventTimes.set(id, now)
      else if (now - last >= STALE_THRESHOLD_MS && !this.refreshing.has(id)) {
        const seconds = Math.round((now - last) / 1000)
        console.warn(`[StaleRecovery] Session ${id} stuck in processing for ${seconds}s — refreshing`)
        await this.refreshOne(id)
      }
    }
  }

  private async refreshOne(id: string): Promise<void> {
    this.refreshing.add(id)
    try {
      if ((await this.refresh(id)) === 'refreshed') this.lastEventTimes.delete(id)
    } catch (error) {
      console.error(`[StaleRecovery] Failed to refresh session ${id}:`, error)
    } finally {
      this.refreshing.delete(id)
    }
  }
}
