/** Another machine that has said nothing for so long is asked whether it is still there, and gets as long to answer. */
const SILENCE_MS = 15_000

/** Tells whether the other end still listens. A cable that is pulled closes nothing: one would wait for ever. */
export class LineWatch {
  private lastHeardAt = 0
  private askedAt: number | undefined
  private bufferedAmount = 0
  /** When a part of a long message was last seen to leave. */
  lastLeftAt = 0

  noteSign(): void {
    this.lastHeardAt = Date.now()
    this.askedAt = undefined
  }

  /** To be called every few seconds, with what was given to the socket and has not left yet. */
  check(bufferedAmount: number): 'fine' | 'to be asked' | 'lost' {
    const now = Date.now()
    // On a slow line a file takes minutes to leave, and all answers wait behind it.
    if (bufferedAmount < this.bufferedAmount) {
      this.lastLeftAt = now
      this.noteSign()
    }
    this.bufferedAmount = bufferedAmount
    if (now - this.lastHeardAt < SILENCE_MS) return 'fine'
    if (this.askedAt !== undefined) return now - this.askedAt < SILENCE_MS ? 'fine' : 'lost'
    this.askedAt = now
    return 'to be asked'
  }
}
