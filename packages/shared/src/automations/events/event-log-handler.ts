import type { AppEvent, AutomationEventPayload } from '../automation-events'
import type { WorkspaceEventBus } from './event-bus'
import { AutomationEventLogger, type OnEventLost } from './event-log'

export interface EventLogHandlerOptions {
  workspaceRootPath: string
  onEventLost?: OnEventLost
  /** Whether the event has to be on the disk before anybody acts on it. */
  isFirst?: (event: AppEvent, payload: AutomationEventPayload) => boolean
}

/** Has every event of a workspace written down. */
export class EventLogHandler {
  readonly #logger: AutomationEventLogger
  #unsubscribe: (() => void) | undefined

  constructor(private readonly options: EventLogHandlerOptions) {
    const { workspaceRootPath, onEventLost } = options
    this.#logger = new AutomationEventLogger(workspaceRootPath, onEventLost)
  }

  subscribe(bus: WorkspaceEventBus): void {
    this.#unsubscribe = bus.onAny((event, payload) => this.handleEvent(event, payload))
  }

  handleEvent(event: AppEvent, payload: AutomationEventPayload): void {
    this.#logger.log(event, payload)
    if (this.options.isFirst?.(event, payload)) this.#logger.writeNow()
  }

  getLogPath(): string {
    return this.#logger.getLogPath()
  }

  /** Writes what still waits. */
  dispose(): void {
    this.#unsubscribe?.()
    this.#logger.writeNow()
  }
}
