const DEDUP_TTL_MS = 5 * 60_000
const MAX_KEPT = 1000

/** The newest messages of people: platforms deliver some twice. */
export class SeenMessages {
  /** When each came, oldest first. */
  private readonly times = new Map<string, number>()

  has(messageId: string): boolean {
    return this.times.has(messageId)
  }

  /** False when the platform has delivered the message before. */
  add(messageId: string): boolean {
    const now = Date.now()
    const seenAt = this.times.get(messageId)
    if (seenAt !== undefined && now - seenAt <= DEDUP_TTL_MS) return false
    this.times.delete(messageId)
    this.times.set(messageId, now)
    for (const [id, time] of this.times) {
      if (this.times.size <= MAX_KEPT || now - time <= DEDUP_TTL_MS) break
      this.times.delete(id)
    }
    return true
  }

  /** Should it come again, it is taken anew. */
  delete(messageId: string): void {
    this.times.delete(messageId)
  }

  clear(): void {
    this.times.clear()
  }
}
