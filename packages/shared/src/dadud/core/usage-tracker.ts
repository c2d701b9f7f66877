/** One model answer. Tokens of the prompt cache come beside the plain input here, and are a part of it once recorded. */
export interface MessageUsageInput {
  inputTokens: number
  outputTokens?: number
  cacheReadTokens?: number
  cacheCreationTokens?: number
}

/**
 * `inputTokens` changes its meaning here: it is the sum of plain, cache read and cache creation
 * tokens, not the plain input alone.
 */
export interface MessageUsage extends Required<MessageUsageInput> {
  timestamp: number
}

export interface SessionUsage {
  totalInputTokens: number
  totalOutputTokens: number
  totalCacheReadTokens: number
  totalCacheCreationTokens: number
  /** Turns that used anything. */
  messageCount: number
  startedAt: number
}

export interface UsageUpdate {
  inputTokens: number
  contextWindow?: number
  /** From 0 to 1. */
  cacheHitRate: number
}

export interface UsageTrackerConfig {
  contextWindow?: number
  onUsageUpdate?: (update: UsageUpdate) => void
  onDebug?: (text: string) => void
}

/**
 * A function rather than a shared constant, so each tracker and each reset gets its own object and
 * start time.
 */
const createSessionUsage = (): SessionUsage => ({
  totalInputTokens: 0,
  totalOutputTokens: 0,
  totalCacheReadTokens: 0,
  totalCacheCreationTokens: 0,
  messageCount: 0,
  startedAt: Date.now(),
})

/** How full an agent's context is, and what its session has used so far. */
export class UsageTracker {
  private usage = createSessionUsage()
  /**
   * Replaced by each message, and added to the totals only when a turn completes.
   */
  private lastMessage: MessageUsage | undefined
  private contextWindow: number | undefined

  constructor(private readonly config: UsageTrackerConfig = {}) {
    this.contextWindow = config.contextWindow
  }

  recordMessageUsage(message: MessageUsageInput): void {
    const { outputTokens = 0, cacheReadTokens = 0, cacheCreationTokens = 0 } = message
    // With 1000 plain, 300 read and 200 created tokens this is 1500, the figure on which the
    // context percentage rests.
    const inputTokens = message.inputTokens + cacheReadTokens + cacheCreationTokens
    const timestamp = Date.now()
    this.lastMessage = { inputTokens, outputTokens, cacheReadTokens, cacheCreationTokens, timestamp }
    this.debug(`Message usage: ${inputTokens} input, ${outputTokens} output, ${cacheReadTokens} cache read`)
    // Comes after `lastMessage` is set, because the update is built from it. The cache rate in it
    // covers completed turns only, not yet this message.
    this.config.onUsageUpdate?.(this.buildUsageUpdate())
  }

  /** A usage given here counts as it comes: its input holds the tokens of the cache already. */
  recordTurnComplete(final: Omit<MessageUsage, 'timestamp'> | undefined = this.lastMessage): void {
    // The same object as the field, so the additions below change the tracker's totals.
    // `lastMessage` stays set afterwards, so a second call without an argument would add the same
    // message again.
    const { usage } = this
    if (final) {
      usage.totalInputTokens += final.inputTokens
      usage.totalOutputTokens += final.outputTokens
      usage.totalCacheReadTokens += final.cacheReadTokens
      usage.totalCacheCreationTokens += final.cacheCreationTokens
      usage.messageCount++
    }
    this.debug(`Turn complete: ${usage.messageCount} messages, ${usage.totalInputTokens} total input`)
  }

  setContextWindow(tokens: number): void {
    this.contextWindow = tokens
    this.debug(`Context window set: ${tokens}`)
  }

  getContextWindow(): number | undefined {
    return this.contextWindow
  }

  getLastMessageUsage(): MessageUsage | null {
    // A copy, so a caller who alters it leaves the tracker's record as it was.
    return this.lastMessage ? { ...this.lastMessage } : null
  }

  getSessionUsage(): SessionUsage {
    return { ...this.usage }
  }

  getCacheHitRate(): number {
    const { totalInputTokens, totalCacheReadTokens } = this.usage
    // Before any input is counted, 0 stands in for the NaN that 0 / 0 would give.
    return totalInputTokens === 0 ? 0 : totalCacheReadTokens / totalInputTokens
  }

  /** From 0 to 100; unknown without a window or a message. */
  getContextUsagePercent(): number | undefined {
    // A window of 0 counts as unknown too, which keeps the division below from giving Infinity.
    if (!this.contextWindow || !this.lastMessage) return undefined
    return (this.lastMessage.inputTokens / this.contextWindow) * 100
  }

  isContextFilling(): boolean {
    // Unknown usage counts as 0 and thus not as filling.
    return (this.getContextUsagePercent() ?? 0) > 80
  }

  isContextCritical(): boolean {
    return (this.getContextUsagePercent() ?? 0) > 95
  }

  buildUsageUpdate(): UsageUpdate {
    const { contextWindow } = this
    // Before the first message the input is 0, and a window that was never set is left out instead
    // of appearing as undefined.
    return {
      inputTokens: this.lastMessage?.inputTokens ?? 0,
      ...(contextWindow !== undefined && { contextWindow }),
      cacheHitRate: this.getCacheHitRate(),
    }
  }

  /** The context window stays. */
  reset(): void {
    // A fresh object also restarts `startedAt`.
    this.usage = createSessionUsage()
    this.lastMessage = undefined
    this.debug('Usage tracker reset')
  }

  private debug(text: string): void {
    this.config.onDebug?.(`[UsageTracker] ${text}`)
  }
}
