const KEPT_MS = 5 * 60_000
const MIN_KEPT = 1000

/** The newest messages of people: platforms deliver some twice, after a cut of the line hours later. */
export class SeenMessages {
  /** When each came, oldest first. */
  private readonly times = new Map<string, number>()

  has(messageId: string): boolean {
    return this.times.has(messageId)
  }

  /** False when the platform has delivered the message before. */
  add(messageId: string): boolean {
    if (this.times.has(messageId)) return false
    const now = Date.now()
    this.times.set(messageId, now)
    for (const [id, time] of this.times) {
      if (this.times.size <= MIN_KEPT || now - time <= KEPT_MS) break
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
