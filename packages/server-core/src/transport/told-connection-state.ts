/*
 * Keeps the latest state of a connection and passes every change on to its followers. `get` and
 * `change` hand out clones, so a listener that alters what it received does not touch the stored
 * state.
 */
import type { TransportConnectionState, TransportMode } from '@lumet/shared/protocol/connection-state'
import { callEach } from './call-each'

/** How a connection stands, for those who want to know. */
export class ToldConnectionState {
  private readonly listeners = new Set<(state: TransportConnectionState) => void>()
  private state: TransportConnectionState

  constructor(mode: TransportMode, url: string) {
    this.state = { mode, status: 'idle', url, attempt: 0, updatedAt: Date.now() }
  }

  get(): TransportConnectionState {
    return structuredClone(this.state)
  }

  /** The listener hears at once how it stands now. */
  follow(listener: (state: TransportConnectionState) => void): () => void {
    this.listeners.add(listener)
    listener(this.get())
    // Calling the returned function ends the following; calling it twice does no harm.
    return () => void this.listeners.delete(listener)
  }

  change(change: Partial<TransportConnectionState>): void {
    const merged = { ...this.state, ...change, updatedAt: Date.now() }
    // Passing undefined for one of these clears it: the key disappears instead of staying with an
    // undefined value.
    for (const key of ['nextRetryInMs', 'lastError', 'lastClose'] as const) {
      if (merged[key] === undefined) delete merged[key]
    }
    this.state = merged
    callEach(this.listeners, this.get())
  }
}
