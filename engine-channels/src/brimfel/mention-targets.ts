/**
 * Whom the answer to a group message mentions. The sender is known when the message comes, but its turn may start much
 * later, and together with those of other messages.
 */
export class MentionTargets {
  /** The staff ids of senders, by message. */
  private readonly ofMessages = new Map<string, string>()
  /** Messages that wait to become part of a turn, with their sessions. */
  private readonly buffered = new Map<string, string>()
  /** Running turns that mention somebody. The staff id goes with the first part of the answer. */
  private readonly ofSessions = new Map<string, string | undefined>()

  expect(messageId: string, staffId: string): void {
    this.ofMessages.set(messageId, staffId)
  }

  /** The message has had its turn, or will have none. */
  release(messageId: string | undefined): void {
    if (messageId !== undefined && !this.buffered.has(messageId)) this.ofMessages.delete(messageId)
  }

  buffer(sessionId: string, messageId: string | undefined): void {
    if (messageId !== undefined && this.ofMessages.has(messageId)) this.buffered.set(messageId, sessionId)
  }

  /** The messages become one turn, which is the last one's. */
  drain(messageIds: string[]): void {
    this.drop(messageIds.slice(0, -1))
    for (const id of messageIds.slice(-1)) this.buffered.delete(id)
  }

  drop(messageIds: string[]): void {
    for (const id of messageIds) {
      this.buffered.delete(id)
      this.ofMessages.delete(id)
    }
  }

  start(sessionId: string, messageId: string | undefined): void {
    if (messageId === undefined) return
    const staffId = this.ofMessages.get(messageId)
    this.drop([messageId])
    if (staffId !== undefined) this.ofSessions.set(sessionId, staffId)
  }

  /** How the next part of the session's answer is sent; nothing when as usual. */
  takeFor(sessionId: string): { staffId: string | undefined } | undefined {
    if (!this.ofSessions.has(sessionId)) return undefined
    const staffId = this.ofSessions.get(sessionId)
    this.ofSessions.set(sessionId, undefined)
    return { staffId }
  }

  end(sessionId: string): void {
    this.ofSessions.delete(sessionId)
  }

  forgetSession(sessionId: string): void {
    this.end(sessionId)
    this.drop([...this.buffered].flatMap(([id, session]) => (session === sessionId ? [id] : [])))
  }
}
