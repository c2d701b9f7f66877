/**
 * Calls `show` for a chat as soon as a first session works there, and again every four seconds
 * until the last one stops. Both maps go by chat id and change together: a chat has a timer just
 * as long as its set holds a session.
 */
const RENEWAL_MS = 4000

/** Shows that somebody writes, for as long as any session works for a chat. */
export class TypingStatus {
  private readonly typingIntervals = new Map<string, NodeJS.Timeout>()
  private readonly activeTypingSessions = new Map<string, Set<string>>()

  constructor(private readonly show: (chatId: string) => void) {}

  start(chatId: string, sessionId: string): void {
    const sessions = this.activeTypingSessions.get(chatId) ?? new Set()
    this.activeTypingSessions.set(chatId, sessions.add(sessionId))
    // Another timer would take the first one's place in the map, and the first could no longer be
    // cleared.
    if (this.typingIntervals.has(chatId)) return
    this.show(chatId)
    // Telegram forgets it after five seconds.
    this.typingIntervals.set(
      chatId,
      setInterval(() => this.show(chatId), RENEWAL_MS),
    )
  }

  stop(chatId: string, sessionId: string): void {
    const sessions = this.activeTypingSessions.get(chatId)
    sessions?.delete(sessionId)
    if (sessions?.size) return
    this.activeTypingSessions.delete(chatId)
    clearInterval(this.typingIntervals.get(chatId))
    this.typingIntervals.delete(chatId)
  }

  stopSession(sessionId: string): void {
    for (const [chatId, sessions] of [...this.activeTypingSessions])
      if (sessions.has(sessionId)) this.stop(chatId, sessionId)
  }

  stopAll(): void {
    for (const timer of this.typingIntervals.values()) clearInterval(timer)
    this.typingIntervals.clear()
    this.activeTypingSessions.clear()
  }
}
