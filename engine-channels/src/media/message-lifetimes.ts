/**
 * Knows how long what came with a message is needed: until its turn has ended, also when the message waits for another
 * turn and becomes part of the next. A channel hands on what the hooks about waiting messages tell it.
 */
export class MessageLifetimes {
  /** Messages in the channel's hands, which may take one twice: as it came, and for the turn that others joined. */
  private readonly handled = new Map<string, number>()
  private readonly waiting = new Set<string>()
  /** Those that became part of another message's turn, by that message. */
  private readonly joined = new Map<string, string[]>()

  constructor(private readonly onOver: (messageId: string) => void) {}

  has(messageId: string): boolean {
    return this.handled.has(messageId) || this.waiting.has(messageId)
  }

  async during(messageId: string | undefined, work: () => Promise<void>): Promise<void> {
    if (messageId === undefined) return work()
    this.handled.set(messageId, (this.handled.get(messageId) ?? 0) + 1)
    try {
      await work()
    } finally {
      const others = (this.handled.get(messageId) ?? 1) - 1
      if (others > 0) this.handled.set(messageId, others)
      else this.handled.delete(messageId)
      this.endUnused(messageId)
    }
  }

  buffer(messageId: string | undefined): void {
    if (messageId !== undefined) this.waiting.add(messageId)
  }

  /** The last one's turn is that of all. */
  drain(messageIds: string[]): void {
    const last = messageIds.at(-1)
    if (last === undefined) return
    const all = messageIds.flatMap((id) => {
      const earlier = this.joined.get(id) ?? []
      this.joined.delete(id)
      return [...earlier, id]
    })
    this.joined.set(last, all.slice(0, -1))
    this.waiting.delete(last)
  }

  drop(messageIds: string[]): void {
    for (const id of messageIds) {
      this.waiting.delete(id)
      this.endUnused(id)
    }
  }

  private endUnused(messageId: string) {
    if (this.has(messageId)) return
    const joined = this.joined.get(messageId) ?? []
    this.joined.delete(messageId)
    for (const id of joined) this.waiting.delete(id)
    for (const id of [...joined, messageId]) this.onOver(id)
  }
}
