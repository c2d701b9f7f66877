/** For so long, and up to this length, a call that got no answer is remembered. */
const UNANSWERED_MS = 5 * 60_000
const MAX_UNANSWERED_LENGTH = 64 * 1024

export interface SentCall {
  channel: string
  args: unknown[]
  /** Of the whole request. */
  length: number
}

/**
 * Calls that were sent and got no answer. Made again, they keep their id, by which the server can tell that it has done
 * already what they ask.
 */
export class UnansweredCalls {
  private calls: { id: string; channel: string; args: string; since: number }[] = []

  add(id: string, { channel, args, length }: SentCall): void {
    if (length > MAX_UNANSWERED_LENGTH) return
    this.calls.push({ id, channel, args: JSON.stringify(args), since: Date.now() })
  }

  /** Gives the id under which the same call was sent before. */
  take(channel: string, args: unknown[]): string | undefined {
    const oldest = Date.now() - UNANSWERED_MS
    this.calls = this.calls.filter(({ since }) => since > oldest)
    if (!this.calls.some((call) => call.channel === channel)) return undefined
    const text = JSON.stringify(args)
    const index = this.calls.findIndex((call) => call.channel === channel && call.args === text)
    return index < 0 ? undefined : this.calls.splice(index, 1)[0]!.id
  }
}
