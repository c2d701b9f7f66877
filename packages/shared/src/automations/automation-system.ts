import { createLogger } from '@lumet/core/scoped-logger'
import { errorText } from '@lumet/core/error-text'
import { existsSync } from 'node:fs'
import { isContentHeldBack } from '../config/workspaces/brought-content'
import type { PermissionMode } from '../dadud/permission-mode'
import type { WebhookResult } from '../protocol/contracts/automations'
import type { AppEvent, AutomationEventPayload, DadudEvent } from './automation-events'
import { deriveAutomationName } from './automation-name'
import { loadAutomations } from './automations-file'
import { resolveAutomationsConfigPath } from './automations-path'
import type { AutomationMatcher, AutomationsConfig } from './automations-schema'
import { WorkspaceEventBus } from './events/event-bus'
import { readLastTick, type OnEventLost } from './events/event-log'
import { EventLogHandler } from './events/event-log-handler'
import type { PendingPrompt } from './events/pending-prompts'
import { PromptHandler, type AutomationsConfigProvider } from './events/prompt-handler'
import { SchedulerService, type SchedulerTickInfo } from './events/scheduler'
import { createPromptHistoryEntry } from './history/history-entry'
import {
  appendAutomationHistoryEntry,
  compactAutomationHistory,
  writeWaitingHistory,
} from './history/history-store'
import type { DadudEventInput } from './matching/dadud-event-input'
import { matcherMatches, matcherMatchesSdk } from './matching/matcher-matches'
import { findDueRun } from './matching/due-run'
import { EndpointRateLimiter } from './webhooks/endpoint-rate-limiter'
import { startRetryScheduler } from './webhooks/retry-scheduler'
import { keepCopyOfHandWritten, mendHandWritten } from '../utils/hand-written-json'
import { tellStorageProblem } from '../utils/storage-problems'
import { callWebhooks, isWebhook } from './webhooks/webhook-handler'

const log = createLogger('automation-system')

/** Once for many events. */
const DROPPED_NOTE_MS = 60_000

/** So long the end of the app waits for the answers to webhooks, since whoever has got one would get it twice. */
const LAST_ANSWERS_MS = 3000

/** One for each day is due again a little later, or an hour before when the clock is put forward. */
const ALMOST_A_DAY_MS = 23 * 3_600_000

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
  /** Without it, schedules rest. */
  enableScheduler?: boolean
  /** Gets all prompts of an event at once. Runs them, and writes down how that went. */
  onPromptsReady?(prompts: PendingPrompt[]): void
  /** Gets how the webhooks of one event went, which is written down already. */
  onWebhookResults?(results: WebhookResult[]): void
  onEventLost?: OnEventLost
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
export class AutomationSystem implements AutomationsConfigProvider {
  readonly #bus: WorkspaceEventBus
  readonly #sessions = new Map<string, SessionMetadataSnapshot>()
  readonly #eventLog: EventLogHandler
  readonly #scheduler: SchedulerService
  readonly #rateLimiter = new EndpointRateLimiter()
  readonly #stopRetries: () => void
  /** When an automation was last left out. */
  readonly #droppedAt = new Map<string, number>()
  readonly #end = { noMore: new AbortController(), cut: new AbortController() }
  readonly #webhookCalls = new Set<Promise<WebhookResult[]>>()
  #config: AutomationsConfig = { automations: {} }
  #isDisposed = false

  constructor(private readonly options: AutomationSystemOptions) {
    const { workspaceRootPath, workspaceId, enableScheduler } = options
    this.#bus = new WorkspaceEventBus(workspaceId, (event, payload) => this.#noteDropped(event, payload))
    this.#eventLog = new EventLogHandler({
      ...options,
      isFirst: (event, payload) => event === 'SchedulerTick' && this.findMatchers(event, payload).length > 0,
    })
    this.#scheduler = new SchedulerService((tick) => this.#tick(tick), readLastTick(workspaceRootPath))
    if (!isContentHeldBack(workspaceRootPath)) this.#mendFile()
    const { errors } = this.reloadConfig()
    if (errors.length > 0) console.warn('[AutomationSystem] Invalid automations config:', errors)
    try {
      compactAutomationHistory(workspaceRootPath)
    } catch (error) {
      log.warn('[AutomationSystem] Failed to compact the history:', error)
    }
    new PromptHandler(options, this).subscribe(this.#bus)
    // Before a webhook goes out: the next server makes up for all schedules that were due since the last minute in there.
    this.#eventLog.subscribe(this.#bus)
    this.#bus.onAny((event, payload) => this.#callWebhooks(event, payload))
    if (enableScheduler) this.startScheduler()
    this.#stopRetries = startRetryScheduler(workspaceRootPath)
  }

  #mendFile(): void {
    try {
      mendHandWritten(resolveAutomationsConfigPath(this.options.workspaceRootPath))
    } catch (error) {
      log.warn("The automations' file can't be mended now:", error)
    }
  }

  /** For an edit of the file. One that can't be read leaves the automations as they were. */
  reloadConfig(): AutomationsReloadResult {
    const { workspaceRootPath } = this.options
    if (isContentHeldBack(workspaceRootPath)) {
      this.#config = { automations: {} }
      return { success: true, automationCount: 0, errors: [] }
    }
    try {
      const { config, errors } = loadAutomations(workspaceRootPath)
      this.#config = config
      keepCopyOfHandWritten(resolveAutomationsConfigPath(workspaceRootPath))
      return { success: errors.length === 0, automationCount: this.getActionCount(), errors }
    } catch (error) {
      const errors = [`Failed to parse JSON: ${errorText(error)}`]
      return { success: false, automationCount: 0, errors }
    }
  }

  getConfig(): AutomationsConfig {
    return this.#config
  }

  getMatchersForEvent(event: string): AutomationMatcher[] {
    return this.#config.automations[event] ?? []
  }

  /** Those that the event sets off. */
  findMatchers(event: AppEvent, payload: AutomationEventPayload): AutomationMatcher[] {
    const metadata = this.#sessions.get(payload.sessionId ?? '')
    const session = metadata && { ...metadata, isFlagged: metadata.isFlagged ?? false }
    return this.getMatchersForEvent(event).filter((matcher) =>
      matcherMatches(matcher, event, payload, session),
    )
  }

  getActionCount(): number {
    return Object.values(this.#config.automations)
      .flat()
      .reduce((count, { actions }) => count + actions.length, 0)
  }

  /** Whoever changes fifty chats at once would believe that all of them had been dealt with. */
  #noteDropped(event: AppEvent, payload: AutomationEventPayload): void {
    const now = Date.now()
    for (const { id } of this.findMatchers(event, payload)) {
      if (!id || Math.abs(now - (this.#droppedAt.get(id) ?? 0)) < DROPPED_NOTE_MS) continue
      this.#droppedAt.set(id, now)
      const error = `Too many ${event} events came at once: for some of them, this did not run`
      appendAutomationHistoryEntry(this.options.workspaceRootPath, createPromptHistoryEntry(id, { error }))
    }
  }

  async #callWebhooks(event: AppEvent, payload: AutomationEventPayload): Promise<void> {
    const matchers = this.findMatchers(event, payload).filter(({ actions }) => actions.some(isWebhook))
    if (matchers.length === 0) return
    const { workspaceRootPath } = this.options
    const end = { noMore: this.#end.noMore.signal, cut: this.#end.cut.signal }
    const calls = callWebhooks(workspaceRootPath, this.#rateLimiter, matchers, event, payload, end)
    this.#webhookCalls.add(calls)
    const results = await calls.finally(() => this.#webhookCalls.delete(calls))
    this.options.onWebhookResults?.(results)
  }

  startScheduler(): void {
    this.#scheduler.start()
  }

  stopScheduler(): void {
    this.#scheduler.stop()
  }

  /** Waits for nothing: a webhook without an answer must not cost the next minute's automations. */
  #tick({ timestamp, localTime, ...leftOut }: SchedulerTickInfo): boolean {
    const { workspaceId, workspaceRootPath } = this.options
    // A workspace whose folder is away has nowhere to work, nor to write down that it didn't.
    if (!existsSync(workspaceRootPath)) return false
    writeWaitingHistory(workspaceRootPath)
    // Its drive may have been at another computer, which did there what was due.
    const doneUntil = (leftOut.since !== undefined && readLastTick(workspaceRootPath)) || -Infinity
    const since = leftOut.since && Math.max(leftOut.since, doneUntil + 1)
    const missedSince = leftOut.missedSince && Math.max(leftOut.missedSince, doneUntil + 1)
    const time = { timestamp: Date.parse(timestamp), localTime, utcTime: timestamp, since }
    if (missedSince !== undefined && since !== undefined) this.#noteMissed(missedSince, since)
    void this.emit('SchedulerTick', { workspaceId, ...time })
    return true
  }

  /** Whoever relies on a nightly report must be able to see that there was none. */
  #noteMissed(since: number, until: number): void {
    const names: string[] = []
    const error =
      'Not run: at this time, the app was closed, the machine asleep, or the workspace out of reach'
    for (const matcher of this.getMatchersForEvent('SchedulerTick')) {
      const ts = findDueRun(matcher, since, until)
      if (!matcher.id || ts === undefined) continue
      const entry = { ...createPromptHistoryEntry(matcher.id, { error }), ts }
      appendAutomationHistoryEntry(this.options.workspaceRootPath, entry)
      // What is due several times a day comes again soon. A reminder does not.
      const comesSoon = findDueRun(matcher, ts + 1, ts + ALMOST_A_DAY_MS) !== undefined
      if (!comesSoon) names.push(deriveAutomationName('SchedulerTick', matcher))
    }
    if (names.length > 0) tellStorageProblem({ kind: 'missed', names })
  }

  /** Settles when all that the event set off in here is done; prompts are run by the owner. */
  emit(event: AppEvent, payload: AutomationEventPayload): Promise<void> {
    return this.#bus.emit(event, payload)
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

  /** Raises an event for each thing that changed since the last time, and gives their names. */
  async updateSessionMetadata(sessionId: string, next: SessionMetadataSnapshot): Promise<AppEvent[]> {
    const before = this.#sessions.get(sessionId) ?? {}
    // Before the first event: another update may come while its webhooks are called.
    this.#sessions.set(sessionId, { ...next })
    const { sessionName, labels = [] } = next
    const { workspaceId } = this.options
    const session = { sessionId, sessionName, workspaceId, timestamp: Date.now(), labels }
    const changes = listChanges(before, next)
    // Side by side: the webhooks of one may take long, and the app end before the next.
    await Promise.all(changes.map(([event, change]) => this.emit(event, { ...session, ...change })))
    return changes.map(([event]) => event)
  }

  async emitLabelConfigChange(): Promise<void> {
    const { workspaceId } = this.options
    await this.emit('LabelConfigChange', { workspaceId, timestamp: Date.now() })
  }

  /** An agent's event sets nothing off. Gives how many automations would match it. */
  async executeDadudEvent(event: string, input: Record<string, unknown>): Promise<number> {
    const matches = (matcher: AutomationMatcher): boolean =>
      matcherMatchesSdk(matcher, event as DadudEvent, input as unknown as DadudEventInput)
    return this.getMatchersForEvent(event).filter(matches).length
  }

  isDisposed(): boolean {
    return this.#isDisposed
  }

  /** Completes when it is written down what the webhooks under way have come to. */
  async dispose(): Promise<void> {
    if (this.#isDisposed) return
    this.#isDisposed = true
    this.stopScheduler()
    this.#stopRetries()
    this.#end.noMore.abort()
    const cut = setTimeout(() => this.#end.cut.abort(), LAST_ANSWERS_MS)
    this.#bus.dispose()
    this.#eventLog.dispose()
    this.#sessions.clear()
    await Promise.allSettled(this.#webhookCalls)
    clearTimeout(cut)
    writeWaitingHistory(this.options.workspaceRootPath)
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
