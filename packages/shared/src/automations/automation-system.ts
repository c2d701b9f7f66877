import { createLogger } from '@lumet/core/scoped-logger'
import { errorText } from '@lumet/core/error-text'
import { existsSync } from 'node:fs'
import { isContentHeldBack } from '../config/workspaces/brought-content'
import type { PermissionMode } from '../dadud/permission-mode'
import type { AppEvent, AutomationEventPayload, DadudEvent } from './automation-events'
import { loadAutomations } from './automations-file'
import type { AutomationMatcher, AutomationsConfig } from './automations-schema'
import { WorkspaceEventBus } from './events/event-bus'
import { AutomationEventLogger } from './events/event-log'
import { collectPrompts, type PendingPrompt } from './events/pending-prompts'
import { startScheduler } from './events/scheduler'
import { compactAutomationHistory } from './history/history-store'
import type { DadudEventInput } from './matching/dadud-event-input'
import { matcherMatches, matcherMatchesSdk } from './matching/matcher-matches'
import { EndpointRateLimiter } from './webhooks/endpoint-rate-limiter'
import { startRetryScheduler } from './webhooks/retry-scheduler'
import { callWebhooks } from './webhooks/webhook-handler'

const log = createLogger('automation-system')

/** What automations watch of a session. */
export interface SessionMetadataSnapshot {
  permissionMode?: PermissionMode
  labels?: string[]
  isFlagged?: boolean
  sessionStatus?: string
  sessionName?: string
}

export interface AutomationSystemOptions {
  workspaceRootPath: string
  /** By which clients know the workspace. */
  workspaceId: string
  /** Gets all prompts of an event at once. Runs them, and writes down how that went. */
  onPromptsReady(prompts: PendingPrompt[]): void
}

export interface AutomationsReloadResult {
  success: boolean
  /** Of actions, not of automations. */
  automationCount: number
  errors: string[]
}

/**
 * Runs a workspace's automations. Its owner tells it what became of sessions, labels and the automations' file; what
 * changed in that becomes events, and so does every minute.
 */
export class AutomationSystem {
  readonly #bus = new WorkspaceEventBus()
  readonly #sessions = new Map<string, SessionMetadataSnapshot>()
  readonly #eventLog: AutomationEventLogger
  readonly #rateLimiter = new EndpointRateLimiter()
  readonly #stop: (() => void)[]
  #config: AutomationsConfig = { automations: {} }
  #isDisposed = false

  constructor(private readonly options: AutomationSystemOptions) {
    const { workspaceRootPath } = options
    this.#eventLog = new AutomationEventLogger(workspaceRootPath)
    const { errors } = this.reloadConfig()
    if (errors.length > 0) console.warn('[AutomationSystem] Invalid automations config:', errors)
    try {
      compactAutomationHistory(workspaceRootPath)
    } catch (error) {
      log.warn('[AutomationSystem] Failed to compact the history:', error)
    }
    this.#bus.onAny((event, payload) => this.#act(event, payload))
    this.#bus.onAny((event, payload) => this.#eventLog.log(event, payload))
    this.#stop = [startScheduler((time) => this.#tick(time))]
    if (!isContentHeldBack(workspaceRootPath)) this.#stop.push(startRetryScheduler(workspaceRootPath))
  }

  /** For an edit of the file. One that can't be read leaves the automations as they were. */
  reloadConfig(): AutomationsReloadResult {
    const { workspaceRootPath } = this.options
    if (isContentHeldBack(workspaceRootPath)) return { success: true, automationCount: 0, errors: [] }
    try {
      const { config, errors } = loadAutomations(workspaceRootPath)
      this.#config = config
      const actions = Object.values(config.automations).flatMap((matchers) =>
        matchers.flatMap((matcher) => matcher.actions),
      )
      return { success: errors.length === 0, automationCount: actions.length, errors }
    } catch (error) {
      const errors = [`Failed to parse JSON: ${errorText(error)}`]
      return { success: false, automationCount: 0, errors }
    }
  }

  getConfig(): AutomationsConfig {
    return this.#config
  }

  #getMatchers(event: string): AutomationMatcher[] {
    return this.#config.automations[event] ?? []
  }

  async #act(event: AppEvent, payload: AutomationEventPayload): Promise<void> {
    const matchers = this.#getMatchers(event).filter((matcher) => matcherMatches(matcher, event, payload))
    if (matchers.length === 0) return
    const prompts = collectPrompts(matchers, event, payload)
    if (prompts.length > 0) this.options.onPromptsReady(prompts)
    await callWebhooks(this.options.workspaceRootPath, this.#rateLimiter, matchers, event, payload)
  }

  /** Waits for nothing: a webhook without an answer must not cost the next minute's automations. */
  #tick(time: Date): void {
    // A workspace whose folder is away has nowhere to work.
    if (!existsSync(this.options.workspaceRootPath)) return
    const [hour, minute] = [time.getHours(), time.getMinutes()].map((part) => String(part).padStart(2, '0'))
    void this.#bus.emit('SchedulerTick', {
      workspaceId: this.options.workspaceId,
      timestamp: time.getTime(),
      localTime: `${hour}:${minute}`,
      utcTime: time.toISOString(),
    })
  }

  /** A session's state that is no news: nothing happens. */
  setInitialSessionMetadata(sessionId: string, metadata: SessionMetadataSnapshot): void {
    this.#sessions.set(sessionId, { ...metadata })
  }

  getSessionMetadata(sessionId: string): SessionMetadataSnapshot | undefined {
    return this.#sessions.get(sessionId)
  }

  removeSessionMetadata(sessionId: string): void {
    this.#sessions.delete(sessionId)
  }

  /** Raises an event for each thing that changed since the last time. */
  async updateSessionMetadata(sessionId: string, next: SessionMetadataSnapshot): Promise<void> {
    const before = this.#sessions.get(sessionId) ?? {}
    // Before the first event: another update may come while its webhooks are called.
    this.#sessions.set(sessionId, { ...next })
    const { sessionName, labels = [] } = next
    const { workspaceId } = this.options
    const session = { sessionId, sessionName, workspaceId, timestamp: Date.now(), labels }
    for (const [event, change] of listChanges(before, next)) {
      await this.#bus.emit(event, { ...session, ...change })
    }
  }

  async emitLabelConfigChange(): Promise<void> {
    const { workspaceId } = this.options
    await this.#bus.emit('LabelConfigChange', { workspaceId, timestamp: Date.now() })
  }

  /** An agent's event sets nothing off. Gives how many automations would match it. */
  async executeDadudEvent(event: string, input: Record<string, unknown>): Promise<number> {
    const matches = (matcher: AutomationMatcher): boolean =>
      matcherMatchesSdk(matcher, event as DadudEvent, input as unknown as DadudEventInput)
    return this.#getMatchers(event).filter(matches).length
  }

  isDisposed(): boolean {
    return this.#isDisposed
  }

  dispose(): void {
    if (this.#isDisposed) return
    this.#isDisposed = true
    for (const stop of this.#stop) stop()
    this.#bus.dispose()
    this.#eventLog.close()
    this.#sessions.clear()
  }
}

function listChanges(
  before: SessionMetadataSnapshot,
  next: SessionMetadataSnapshot,
): [event: AppEvent, change: Partial<AutomationEventPayload>][] {
  const changes: [AppEvent, Partial<AutomationEventPayload>][] = []
  if (before.permissionMode !== next.permissionMode) {
    const [oldMode = '', newMode = ''] = [before.permissionMode, next.permissionMode]
    changes.push(['PermissionModeChange', { oldMode, newMode }])
  }
  const [oldLabels, labels] = [[...new Set(before.labels)], [...new Set(next.labels)]]
  for (const label of labels) if (!oldLabels.includes(label)) changes.push(['LabelAdd', { labels, label }])
  for (const label of oldLabels) if (!labels.includes(label)) changes.push(['LabelRemove', { labels, label }])
  const isFlagged = next.isFlagged ?? false
  if ((before.isFlagged ?? false) !== isFlagged) changes.push(['FlagChange', { isFlagged }])
  if (before.sessionStatus !== next.sessionStatus) {
    const [oldState = '', newState = ''] = [before.sessionStatus, next.sessionStatus]
    changes.push(['SessionStatusChange', { oldState, newState }])
  }
  return changes
}
