/*
 * Keeps the state of one agent session in memory: activity times, completed turns, whether content
 * has arrived, and a pending reason for an abort. The owner calls the record methods as a turn
 * proceeds, and the manager reports the changes that matter through onStateChange. The abort
 * reason is kept apart from that state and is not part of what listeners receive.
 */
import type { AbortReason } from './agent-types'

export interface SessionLifecycleState {
  sessionId: string
  isActive: boolean
  /** Turns that were completed. */
  messageCount: number
  startedAt: number
  lastActivityAt: number
  hasReceivedContent: boolean
}

export interface SessionLifecycleConfig {
  sessionId: string
  onStateChange?: (state: SessionLifecycleState) => void
  onDebug?: (text: string) => void
}

function createState(sessionId: string): SessionLifecycleState {
  const now = Date.now()
  return {
    sessionId,
    isActive: true,
    messageCount: 0,
    startedAt: now,
    lastActivityAt: now,
    hasReceivedContent: false,
  }
}

/** How far an agent's session has come, and why its running turn was stopped. */
export class SessionLifecycleManager {
  private state: SessionLifecycleState
  private abortReason: AbortReason | null = null

  constructor(private readonly config: SessionLifecycleConfig) {
    this.state = createState(config.sessionId)
  }

  getState(): SessionLifecycleState {
    // A copy, so that neither a caller nor a listener can change the manager's own state through
    // it.
    return { ...this.state }
  }

  getSessionId(): string {
    return this.state.sessionId
  }

  isFirstMessage(): boolean {
    // Counts completed turns, so it stays true while the first turn runs and after that turn was
    // stopped.
    return this.state.messageCount === 0
  }

  recordMessageStart(): void {
    this.debug(`Message ${this.state.messageCount + 1} started`)
    // Touches the time without a call of onStateChange; a listener sees it with the next reported
    // change.
    this.state.lastActivityAt = Date.now()
  }

  recordMessageComplete(): void {
    this.state.messageCount++
    this.state.lastActivityAt = Date.now()
    this.report(`Message ${this.state.messageCount} completed`)
  }

  recordContentReceived(): void {
    this.state.lastActivityAt = Date.now()
    // Content can arrive in many pieces. The time is updated for each, but listeners hear of the
    // first alone, until a reset clears the flag.
    if (this.state.hasReceivedContent) return
    this.state.hasReceivedContent = true
    this.report('First content received')
  }

  /** Gives the reason that stood there before. */
  setAbortReason(reason: AbortReason): AbortReason | null {
    const before = this.abortReason
    this.abortReason = reason
    this.debug(`Abort reason set: ${reason}`)
    return before
  }

  getAbortReason(): AbortReason | null {
    return this.abortReason
  }

  consumeAbortReason(): AbortReason | null {
    // Reads and clears in one step, so that a reason is handled once and does not leak into a
    // later turn. Call wasUserAbort before this, as it is false afterwards.
    const reason = this.abortReason
    this.abortReason = null
    return reason
  }

  wasUserAbort(): boolean {
    return this.abortReason === 'user_stop'
  }

  /** A session that was stopped before its first answer must not be resumed from there. */
  shouldClearSessionOnAbort(): boolean {
    // Both must hold: once any content has come or a turn was completed, the session is kept.
    return !this.state.hasReceivedContent && this.isFirstMessage()
  }

  deactivate(): void {
    this.state.isActive = false
    this.abortReason = null
    this.report('Session deactivated')
  }

  reset(): void {
    // Builds a fresh state under the configured id, which also makes a deactivated session active
    // again.
    this.state = createState(this.config.sessionId)
    this.abortReason = null
    this.report('Session reset')
  }

  private report(text: string): void {
    this.debug(text)
    this.config.onStateChange?.(this.getState())
  }

  private debug(text: string): void {
    this.config.onDebug?.(`[SessionLifecycle] ${text}`)
  }
}
