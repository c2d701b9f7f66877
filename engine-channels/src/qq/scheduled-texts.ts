import { errorLine } from '../text/channel-log'
import { sanitizeLogText } from '../text/sanitize-text'
import { DeliveryError, isFinalError } from './delivery'

const FLUSH_MS = 2000
const RETRY_MS = [5000, 10_000]

interface Entry {
  buffer: string
  timer?: NodeJS.Timeout
  isSending: boolean
  retryCount: number
}

export interface ScheduledTextsOptions {
  send: (chatId: string, text: string) => Promise<void>
  findChat: (sessionId: string) => string | undefined
  isReady: () => boolean
  /** Whether the session answers a message, and its text is sent with that. */
  isAnswering: (sessionId: string) => boolean
  flushLength: number
  log: (text: string) => void
}

/** Sends what sessions say in scheduled flows, outside of any turn. */
export class ScheduledTexts {
  private readonly entries = new Map<string, Entry>()
  /** How many flows run at the moment. */
  private depth = 0

  constructor(private readonly options: ScheduledTextsOptions) {}

  get isInFlow(): boolean {
    return this.depth > 0
  }

  async run<T>(flow: () => Promise<T>): Promise<T> {
    this.depth++
    try {
      return await flow()
    } finally {
      this.depth = Math.max(0, this.depth - 1)
    }
  }

  readonly handleCronTextChunk = (sessionId: string, text: string): void => {
    const { isInFlow } = this
    // The hooks of an ordinary turn come first, and show that the text is theirs.
    setImmediate(() => this.take(sessionId, text, isInFlow))
  }

  /** Gives how many were still to be sent. */
  dropSessions(sessionIds: string[]): number {
    const known = sessionIds.filter((id) => this.entries.has(id))
    for (const id of known) this.remove(id)
    return known.length
  }

  clear(): void {
    const waiting = [...this.entries.values()].filter(({ buffer }) => buffer !== '').length
    if (waiting > 0) this.options.log(`Disconnect: discarding ${waiting} buffered cron message(s)`)
    this.dropSessions([...this.entries.keys()])
    if (this.depth > 0)
      this.options.log(`resetRoutingState: orphaned cron flow (depth=${this.depth}) during disconnect`)
    this.depth = 0
  }

  private take(sessionId: string, text: string, wasInFlow: boolean) {
    const { isReady, isAnswering, flushLength, log } = this.options
    if (!isReady())
      return log(
        `Cron text chunk dropped (not ready): ${sanitizeLogText(text, 64)} for session ${sanitizeLogText(sessionId, 32)}`,
      )
    if (!wasInFlow || isAnswering(sessionId)) return
    const entry = this.entries.get(sessionId) ?? { buffer: '', isSending: false, retryCount: 0 }
    this.entries.set(sessionId, entry)
    entry.buffer += text
    entry.retryCount = 0
    this.flushIn(sessionId, entry, entry.buffer.length >= flushLength ? 0 : FLUSH_MS)
  }

  private remove(sessionId: string) {
    clearTimeout(this.entries.get(sessionId)?.timer)
    this.entries.delete(sessionId)
  }

  private flushIn(sessionId: string, entry: Entry, delay: number) {
    clearTimeout(entry.timer)
    entry.timer = setTimeout(() => {
      if (entry.isSending) this.flushIn(sessionId, entry, FLUSH_MS)
      else void this.flush(sessionId, entry)
    }, delay).unref()
  }

  private async flush(sessionId: string, entry: Entry) {
    const { send, findChat, log } = this.options
    const text = entry.buffer
    const chatId = findChat(sessionId)
    const session = sanitizeLogText(sessionId, 32)
    if (chatId === undefined) {
      log(`Cron flush dropped: no target for session ${session}, lost ${text.length} chars`)
      return this.remove(sessionId)
    }
    entry.buffer = ''
    entry.isSending = true
    try {
      await send(chatId, text)
      if (entry.buffer === '' && this.entries.get(sessionId) === entry) this.remove(sessionId)
    } catch (error) {
      const code = error instanceof DeliveryError ? ` (${error.code})` : ''
      log(`Cron flush send error${code}: ${errorLine(error, 200)}`)
      if (this.entries.get(sessionId) !== entry) return
      if (isFinalError(error)) return this.remove(sessionId)
      entry.buffer = text + entry.buffer
      const delay = RETRY_MS[entry.retryCount++]
      if (delay !== undefined) return this.flushIn(sessionId, entry, delay)
      log(`Cron flush retries exhausted, dropped ${entry.buffer.length} chars for session ${session}`)
      this.remove(sessionId)
    } finally {
      entry.isSending = false
    }
  }
}
