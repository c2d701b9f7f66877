/** What one side tells and the other reads when it gets to it. */
export interface EventQueue<Event> {
  push(event: Event): void
  /** Ends when the signal aborts. What is not read by then, the next reader gets. */
  read(signal: AbortSignal): AsyncGenerator<Event>
}

export function createEventQueue<Event>(): EventQueue<Event> {
  const events: Event[] = []
  let wake = () => {}
  return {
    push(event) {
      events.push(event)
      wake()
    },
    async *read(signal) {
      const end = () => wake()
      signal.addEventListener('abort', end)
      try {
        while (!signal.aborted) {
          if (events.length > 0) yield events.shift()!
          else await new Promise<void>((resolve) => (wake = resolve))
        }
      } finally {
        signal.removeEventListener('abort', end)
      }
    },
  }
}
