import { waitAtMost } from '@lumet/core/time-limit'
import type { ChannelEnvelope } from '../envelope'

/** Longer than a download may take. A message that never comes through holds up the others no longer. */
const LONGEST_WAIT_MS = 90_000

interface Arrival {
  before: Promise<unknown>
  pass: () => void
}

/**
 * Keeps what somebody writes in a chat in the order in which it was let in, though one message's file or meaning takes
 * longer to get.
 */
export class ArrivalOrder {
  /** By chat and sender: completes when all that has come so far is with the agent. */
  private readonly last = new Map<string, Promise<void>>()
  private readonly arrivals = new WeakMap<ChannelEnvelope, Arrival>()

  add(envelope: ChannelEnvelope): void {
    const { chatId, threadId = '', senderId, text } = envelope
    // Commands wait for nothing: one may be to stop what the others wait for.
    if (/^\s*[/!]/.test(text)) return
    const place = JSON.stringify([chatId, threadId, senderId])
    const before = waitAtMost(this.last.get(place) ?? Promise.resolve(), LONGEST_WAIT_MS)
    let pass = () => {}
    const passed = new Promise<void>((resolve) => (pass = resolve))
    const all = before.then(() => passed)
    this.last.set(place, all)
    void all.then(() => {
      if (this.last.get(place) === all) this.last.delete(place)
    })
    this.arrivals.set(envelope, { before, pass })
  }

  /** Completes when it is the message's turn. */
  async turnOf(envelope: ChannelEnvelope): Promise<void> {
    await this.arrivals.get(envelope)?.before
  }

  pass(envelope: ChannelEnvelope): void {
    this.arrivals.get(envelope)?.pass()
  }
}
