import { createLogger } from '@lumet/core/scoped-logger'
import type { AppEvent, AutomationEventPayload } from '../automation-events'

const log = createLogger('event-bus')

const DEFAULT_RATE_LIMIT = 10
const SCHEDULER_RATE_LIMIT = 60
const RATE_WINDOW_MS = 60_000

type PayloadHandler = (payload: AutomationEventPayload) => unknown
export type EventHandler = (event: AppEvent, payload: AutomationEventPayload) => unknown

/**
 * Hands a workspace's events to all that act on them. So many of a name pass in a minute: an automation whose work sets
 * off the same event again must not run for ever.
 */
export class WorkspaceEventBus {
  readonly #handlers = new Set<EventHandler>()
  readonly #handlersOf = new Map<AppEvent, Set<PayloadHandler>>()
  readonly #windows = new Map<AppEvent, { count: number; start: number }>()
  #isDisposed = false

  constructor(
    private readonly workspaceId = '',
    /** Told of each event that is one too many. */
    private readonly onDropped?: EventHandler,
  ) {}

  getWorkspaceId(): string {
    return this.workspaceId
  }

  isDisposed(): boolean {
    return this.#isDisposed
  }

  /** For one event, ahead of those that take all. Gives back its undo. */
  on(event: AppEvent, handler: PayloadHandler): () => void {
    const handlers = this.#handlersOf.get(event) ?? new Set()
    this.#handlersOf.set(event, handlers.add(handler))
    return () => handlers.delete(handler)
  }

  /** Without an event, all are counted. */
  getHandlerCount(event?: AppEvent): number {
    if (event) return this.#handlersOf.get(event)?.size ?? 0
    const sets = [this.#handlers, ...this.#handlersOf.values()]
    return sets.reduce((count, { size }) => count + size, 0)
  }

  /** Handlers get an event in the order in which they came. Gives back its undo. */
  onAny(handler: EventHandler): () => void {
    this.#handlers.add(handler)
    return () => this.#handlers.delete(handler)
  }

  /** Settles when every handler has. Never fails, and no handler's failure reaches another. */
  async emit(event: AppEvent, payload: AutomationEventPayload): Promise<void> {
    if (this.#isDisposed) {
      log.warn(`[EventBus] Attempted to emit after disposal: ${event}`)
      return
    }
    if (!this.#passes(event)) return void this.onDropped?.(event, payload)
    const own = [...(this.#handlersOf.get(event) ?? [])].map(async (handler) => handler(payload))
    const calls = [...own, ...[...this.#handlers].map(async (handler) => handler(event, payload))]
    for (const outcome of await Promise.allSettled(calls)) {
      if (outcome.status === 'fulfilled') continue
      log.error(`[EventBus] Handler error for ${event}:`, outcome.reason)
    }
  }

  #passes(event: AppEvent): boolean {
    const now = Date.now()
    const limit = event === 'SchedulerTick' ? SCHEDULER_RATE_LIMIT : DEFAULT_RATE_LIMIT
    const last = this.#windows.get(event)
    // One that seems to begin later is from before the clock was put back.
    const isOpen = last && last.start <= now && now - last.start < RATE_WINDOW_MS
    const window = isOpen ? last : { count: 0, start: now }
    if (window.count >= limit) {
      const seconds = Math.round((now - window.start) / 1000)
      log.warn(
        `[EventBus] Rate limit: ${event} fired ${window.count} times in ${seconds}s (limit: ${limit}/min), dropping`,
      )
      return false
    }
    this.#windows.set(event, { ...window, count: window.count + 1 })
    return true
  }

  dispose(): void {
    this.#isDisposed = true
    this.#handlers.clear()
    this.#handlersOf.clear()
    this.#windows.clear()
  }
}
