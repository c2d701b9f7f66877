/** A one-shot gate: the first outcome counts, for whoever waited before it and for whoever comes later. */
export class InitGate {
  // A promise settles once, so the later of two calls changes nothing.
  markReady!: () => void
  markFailed!: (error: unknown) => void

  private readonly outcome = new Promise<void>((resolve, reject) => {
    this.markReady = resolve
    this.markFailed = reject
  })

  constructor() {
    // A failure that nobody waits for must not end the process.
    this.outcome.catch(() => {})
  }

  wait(): Promise<void> {
    return this.outcome
  }
}
