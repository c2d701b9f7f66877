import type { AppEvent, AutomationEventPayload } from '../automation-events'
import type { AutomationMatcher } from '../automations-schema'
import type { WorkspaceEventBus } from './event-bus'
import { collectPrompts, isPrompt, type PendingPrompt } from './pending-prompts'

/** Asked at each event, so that an edit of the automations holds from the next one on. */
export interface AutomationsConfigProvider {
  findMatchers(event: AppEvent, payload: AutomationEventPayload): readonly AutomationMatcher[]
}

export interface PromptHandlerOptions {
  /** Gets all prompts of an event at once. Runs them, and writes down how that went. */
  onPromptsReady?(prompts: PendingPrompt[]): void
}

/** Finds the prompts that an event sets off. */
export class PromptHandler {
  #unsubscribe: (() => void) | undefined

  constructor(
    private readonly options: PromptHandlerOptions,
    private readonly config: AutomationsConfigProvider,
  ) {}

  subscribe(bus: WorkspaceEventBus): void {
    this.#unsubscribe = bus.onAny((event, payload) => this.handleEvent(event, payload))
  }

  handleEvent(event: AppEvent, payload: AutomationEventPayload): void {
    const matchers = this.config.findMatchers(event, payload).filter(({ actions }) => actions.some(isPrompt))
    const prompts = collectPrompts(matchers, event, payload)
    if (prompts.length > 0) this.options.onPromptsReady?.(prompts)
  }

  dispose(): void {
    this.#unsubscribe?.()
  }
}
