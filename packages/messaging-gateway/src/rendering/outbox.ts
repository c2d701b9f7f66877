interface Job {
  send: () => Promise<void>
  /** A later job of the same kind, with nothing else between, takes its place. */
  kind?: string
  settled: Promise<void>
}

/** Sends to one chat strictly in order, however slow the chat is. What is outdated before its turn comes is never sent. */
export class Outbox {
  private last: Job | undefined
  private isEnded = false

  /** Whatever still waits is never sent. */
  end(): void {
    this.isEnded = true
  }

  /** Completes when all that was added so far has been sent, or has failed. */
  async settled(): Promise<void> {
    await this.last?.settled
  }

  /** Settles with the job; a job that fails holds up none of the next. */
  add(send: () => Promise<void>, kind?: string): Promise<void> {
    if (kind && this.last?.kind === kind) {
      this.last.send = send
      return Promise.resolve()
    }
    const before = this.last?.settled
    const job: Job = { send, kind, settled: Promise.resolve() }
    const sent = (async () => {
      await before
      job.kind = undefined
      if (!this.isEnded) await job.send()
    })()
    job.settled = sent
      .catch(() => {})
      .finally(() => {
        if (this.last === job) this.last = undefined
      })
    this.last = job
    return sent
  }
}
