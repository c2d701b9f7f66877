import type { DadudBackendEvent } from '../backend-events'

/** Hands a turn's events from the engine's notifications to the turn's one reader. */
export class EventQueue {
  private events: DadudBackendEvent[] = []
  private isDone = false
  private wakeReader = () => {}

  get hasPending(): boolean {
    return this.events.length > 0
  }

  get isComplete(): boolean {
    return this.isDone
  }

  enqueue(...events: DadudBackendEvent[]): void {
    this.events.push(...events)
    this.wakeReader()
  }

  /** What is listed by then is still read. */
  complete(): void {
    this.isDone = true
    this.wakeReader()
  }

  async *drain(): AsyncGenerator<DadudBackendEvent> {
    for (;;) {
      for (let event = this.events.shift(); event; event = this.events.shift()) yield event
      if (this.isDone) return
      await new Promise<void>((resolve) => (this.wakeReader = resolve))
    }
  }
}
