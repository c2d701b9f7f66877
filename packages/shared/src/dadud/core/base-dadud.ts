/*
 * Keeps everything about an agent that does not depend on its engine, so that a subclass supplies
 * the abstract methods and little else. A turn enters through chat, which resolves mentions, puts
 * pending context in front and hands the result to the subclass's chatImpl, passing its events
 * straight on. The tool gate does not copy session id, folders and source slugs but asks for them
 * through getPlace, so later setter calls reach it. The config object is shared with its creator
 * and is changed in place by several setters. Side work such as automations, pool syncing and
 * titles reports failures to debug and does not throw them into the turn.
 */
import { errorText } from '@lumet/core/error-text'
import type { Workspace } from '../../config/workspaces/workspace-types'
import type { LoadedSource } from '../../sources/source-types'
import type { DadudBackendEvent } from '../backend-events'
import { isCompactCommand } from '../compact-command'
import type { PermissionMode } from '../permission-mode'
import { cyclePermissionMode, getPermissionMode, setPermissionMode } from '../permission-mode-state'
import { ToolGate } from '../policy/tool-gate'
import { DEFAULT_THINKING_LEVEL, normalizeThinkingLevel, type ThinkingLevel } from '../thinking-level'
import type {
  AbortReason,
  AgentCallbacks,
  ChatOptions,
  DadudBackend,
  DadudBackendConfig,
  LlmQueryRequest,
  LlmQueryResult,
  PendingSourceRestart,
  PostInitResult,
  PromptAttachment,
  SourceMcpServer,
  TitleOptions,
} from './agent-types'
import { buildBranchSeedContext, buildTransferredSessionContext } from './context-blocks'
import { PromptBuilder } from './prompt-builder'
import { SourceManager } from './source-manager'
import { UsageTracker } from './usage-tracker'
import { buildRegenerateTitlePrompt, buildTitlePrompt, validateTitle } from './title-text'

/** What all agents share: their session's settings, their sources, and the preparation of each message. */
export abstract class BaseDadud implements DadudBackend {
  abstract readonly backendName: string
  readonly supportsBranching: boolean = true

  onPermissionRequest?: AgentCallbacks['onPermissionRequest']
  onPermissionModeChange?: AgentCallbacks['onPermissionModeChange']
  onSourceActivationRequest?: AgentCallbacks['onSourceActivationRequest']
  onBackendAuthRequired?: AgentCallbacks['onBackendAuthRequired']
  onDebug?: AgentCallbacks['onDebug']

  /**
   * The callback is wrapped in an arrow function because onDebug is usually not assigned yet when
   * fields are initialized; debug looks it up at each call.
   */
  protected readonly sourceManager = new SourceManager((text) => this.debug(text))
  protected readonly toolGate = new ToolGate({
    // Has to be a function: this field is initialized before the constructor body sets
    // ownSessionId and workingDirectory, and both can change later. Reading them here once would
    // freeze them as undefined.
    getPlace: () => ({
      sessionId: this.ownSessionId,
      workspaceRootPath: this.config.workspace.rootPath,
      workingDirectory: this.toolFolder,
      activeSourceSlugs: this.getActiveSourceSlugs(),
      apiSourceSlugs: this.sourceManager.getApiSlugs(),
    }),
    debug: (text) => this.debug(text),
  })
  protected readonly usageTracker = new UsageTracker({ onDebug: (text) => this.debug(text) })
  protected readonly promptBuilder: PromptBuilder
  /** The app's session, not the engine's. */
  protected ownSessionId: string
  protected workingDirectory: string
  protected model: string
  private thinkingLevel: ThinkingLevel
  /**
   * Holds one restart at most; setting another replaces it.
   */
  private pendingSourceRestart: PendingSourceRestart | undefined
  private currentTurnUserMessage: string | undefined

  constructor(protected readonly config: DadudBackendConfig) {
    const { session, workspace } = config
    // An empty id counts as none, since || is used and not ??. The permission mode is stored under
    // this id, so it must not be empty.
    this.ownSessionId = session?.id || `dadud-${Date.now()}`
    // The first non-empty folder wins: the session's, then the workspace root, then that of the
    // running process.
    this.workingDirectory = session?.workingDirectory || workspace.rootPath || process.cwd()
    this.model = config.model ?? ''
    // A level that cannot be normalized becomes the default here; setThinkingLevel later takes its
    // argument as it is.
    this.thinkingLevel = normalizeThinkingLevel(config.thinkingLevel) ?? DEFAULT_THINKING_LEVEL
    this.promptBuilder = new PromptBuilder(config)
  }

  /**
   * Permission modes are looked up by this id. After the change getPermissionMode answers for the
   * new id, and nothing is carried over from the old one here.
   */
  setOwnSessionId(id: string): void {
    this.ownSessionId = id
  }

  abstract isProcessing(): boolean
  abstract abort(reason?: string): Promise<void>
  abstract forceAbort(reason: AbortReason): void
  abstract respondToPermission(...answer: Parameters<DadudBackend['respondToPermission']>): void
  abstract getSessionId(): string | undefined
  abstract setSessionId(id: string | undefined): void
  abstract queryLlm(request: LlmQueryRequest): Promise<LlmQueryResult>
  /** Runs one turn on the prepared message. */
  protected abstract chatImpl(
    message: string,
    attachments: PromptAttachment[],
    options: ChatOptions,
  ): AsyncGenerator<DadudBackendEvent>
  /** Rewrites the message's mentions into what the backend understands. */
  protected abstract resolveMentions(message: string): string

  /**
   * Being a generator, it does nothing until the first event is requested; only then are the
   * branch seed and the summary taken and marked.
   */
  async *chat(
    message: string,
    attachments: PromptAttachment[] = [],
    options: ChatOptions = {},
  ): AsyncGenerator<DadudBackendEvent> {
    // Mentions are resolved before knowledge is added, so the rewriting touches the user's words
    // alone and not the transcript or summary in front of them.
    const cleanMessage = this.resolveMentions(message)
    const fullMessage = this.addKnowledge(cleanMessage)
    // Kept without the added context, so getCurrentTurnUserMessage returns what the user asked and
    // not the blocks in front of it.
    this.currentTurnUserMessage = cleanMessage
    try {
      yield* this.chatImpl(fullMessage, attachments, options)
    } finally {
      // Runs after a normal end, after an error, and also when the consumer leaves its loop early,
      // so no message outlives its turn.
      this.currentTurnUserMessage = undefined
    }
  }

  /** Puts what the agent has to know from elsewhere in front of the first message. */
  protected addKnowledge(message: string): string {
    // Behind anything else it would be no command. Then it comes with the next message.
    if (isCompactCommand(message)) return message
    // The calls run from left to right, which fixes the order: parent transcript, summary,
    // message. Absent parts are filtered out, so with a summary alone the result is the summary
    // block, an empty line and the message.
    return [this.takeBranchSeed(), this.takeTransferredSummary(), message].filter(Boolean).join('\n\n')
  }

  /** Marked as applied before the turn runs, so that a failed turn does not repeat it. */
  private takeBranchSeed(): string | undefined {
    // Only a missing list gives no block. An empty list still gives one, with the note about the
    // parent's finished work, and is marked as applied.
    const block = buildBranchSeedContext(this.config.getBranchSeedMessages?.())
    if (block) this.config.markBranchSeedApplied?.()
    return block
  }

  private takeTransferredSummary(): string | undefined {
    // An empty summary is treated like none and is not marked as applied.
    const summary = this.config.getTransferredSessionSummary?.()
    if (!summary) return undefined
    this.config.markTransferredSessionSummaryApplied?.()
    return buildTransferredSessionContext(summary)
  }

  interruptForHandoff(reason: AbortReason): void {
    this.forceAbort(reason)
  }

  /**
   * The new text is not fed into the running turn here: the turn is aborted, the argument stays
   * unused, and false is returned.
   */
  redirect(_message: string): boolean {
    this.forceAbort('redirect')
    return false
  }

  debug(text: string): void {
    this.onDebug?.(text)
  }

  /** Automations neither fail nor delay a turn. */
  protected emitAutomationEvent(event: string, input: Record<string, unknown>): void {
    // The promise is deliberately not awaited. Since input is spread last, a hook_event_name
    // inside it would replace the one set here.
    const counted = this.config.automationSystem?.executeDadudEvent(event, {
      hook_event_name: event,
      ...input,
    })
    // Without this handler a failing automation would surface as an unhandled rejection, because
    // nobody else holds the promise.
    counted?.catch((error: Error) => this.debug(`Automation event ${event} failed: ${error.message}`))
  }

  /**
   * A getter, so a subclass can put another folder in its place; toolFolder, and through it the
   * tool gate, then follows.
   */
  protected get resolvedCwd(): string {
    return this.workingDirectory
  }

  /** Against which the paths of its tools count. */
  protected get toolFolder(): string {
    return this.resolvedCwd
  }

  /**
   * Resolves to the text of the refusal, or to undefined if the gate found no reason to refuse.
   */
  checkToolCall(toolName: string, input: Record<string, unknown>): Promise<string | undefined> {
    return this.toolGate.findRefusal({ toolName, input })
  }

  /**
   * The base has nothing to set up and reports success at once; a backend with work to do at this
   * point overrides it.
   */
  async postInit(): Promise<PostInitResult> {
    return { authInjected: true }
  }

  async applyBridgeUpdates(_context: Record<string, unknown>): Promise<void> {}

  async ensureBranchReady(): Promise<void> {}

  getModel(): string {
    return this.model
  }

  /**
   * Changes only the model in memory; the persist option has no effect at this level.
   */
  setModel(model: string, _options?: { persist?: boolean }): void | Promise<void> {
    this.model = model
  }

  getThinkingLevel(): ThinkingLevel {
    return this.thinkingLevel
  }

  setThinkingLevel(level: ThinkingLevel): void {
    this.thinkingLevel = level
    this.debug(`Thinking level set to ${level}`)
  }

  /**
   * The mode is not a field of this object but lives in shared state under the session id, so
   * agents with the same id see the same mode.
   */
  getPermissionMode(): PermissionMode {
    return getPermissionMode(this.ownSessionId)
  }

  setPermissionMode(mode: PermissionMode): void {
    setPermissionMode(this.ownSessionId, mode)
    if (mode === 'ask') this.toolGate.permissions.forgetEdits()
    // Called last, so a listener that asks for the mode already gets the new one.
    this.onPermissionModeChange?.(mode)
  }

  cyclePermissionMode(): PermissionMode {
    const mode = cyclePermissionMode(this.ownSessionId)
    this.onPermissionModeChange?.(mode)
    return mode
  }

  getWorkspace(): Workspace {
    return this.config.workspace
  }

  /**
   * The prompt builder is told separately, while the tool gate reads the root path from config at
   * each call. The working directory stays where it was.
   */
  setWorkspace(workspace: Workspace): void {
    this.config.workspace = workspace
    this.promptBuilder.setWorkspace(workspace)
  }

  /**
   * What was read and what was used belong to the conversation and go with it. Sources, model,
   * permission mode and folders stay.
   */
  clearHistory(): void {
    this.toolGate.prerequisites.resetReadState()
    this.usageTracker.reset()
    this.debug('History cleared')
  }

  updateWorkingDirectory(path: string): void {
    this.workingDirectory = path
    // The session object came in with config, so its owner sees the new folder too. Without a
    // session only the field changes.
    if (this.config.session) this.config.session.workingDirectory = path
    this.debug(`Working directory updated: ${path}`)
  }

  /**
   * Leaves workingDirectory alone, so the tools' folder does not move. Without a session nothing
   * is stored.
   */
  updateSdkCwd(path: string): void {
    if (this.config.session) this.config.session.sdkCwd = path
    this.debug(`SDK cwd updated: ${path}`)
  }

  async setSourceServers(
    mcpServers: Record<string, SourceMcpServer>,
    apiServers: Record<string, unknown>,
    intendedSlugs?: string[],
  ): Promise<void> {
    // Done before the sync, so the intended sources are recorded even if the pool fails.
    this.sourceManager.updateActiveState(Object.keys(mcpServers), Object.keys(apiServers), intendedSlugs)
    try {
      const unreached = await this.config.mcpPool?.sync(mcpServers, apiServers)
      // Without a pool nothing counts as unreached. If sync throws, this line is skipped and the
      // earlier list stays; the caller still sees a resolved promise.
      this.sourceManager.setUnreachedSlugs(unreached ?? [])
    } catch (error) {
      this.debug(`Failed to sync MCP pool: ${errorText(error)}`)
    }
  }

  /**
   * Returns the intended slugs, in a fresh array, and not those that are connected;
   * getActiveSourceServerNames gives the manager's active set.
   */
  getActiveSourceSlugs(): string[] {
    return [...this.sourceManager.getIntendedSlugs()]
  }

  getAllSources(): LoadedSource[] {
    return this.sourceManager.getAllSources()
  }

  setAllSources(sources: LoadedSource[]): void {
    this.sourceManager.setAllSources(sources)
  }

  markSourceUnseen(slug: string): void {
    this.sourceManager.markSourceUnseen(slug)
  }

  isSourceServerActive(slug: string): boolean {
    return this.sourceManager.isSourceActive(slug)
  }

  getActiveSourceServerNames(): Set<string> {
    return this.sourceManager.getActiveSlugs()
  }

  setPendingSourceActivationRestart(pending: PendingSourceRestart): void {
    this.pendingSourceRestart = pending
  }

  /**
   * Reading clears it, so one request leads to one restart at most.
   */
  protected consumePendingSourceActivationRestart(): PendingSourceRestart | undefined {
    const pending = this.pendingSourceRestart
    this.pendingSourceRestart = undefined
    return pending
  }

  getCurrentTurnUserMessage(): string | undefined {
    return this.currentTurnUserMessage
  }

  async runMiniCompletion(prompt: string): Promise<string | undefined> {
    const { text } = await this.queryLlm({ prompt })
    // An answer of nothing but white space becomes undefined. Errors of queryLlm pass through to
    // the caller.
    return text.trim() || undefined
  }

  getSummarizeCallback(): (prompt: string) => Promise<string | undefined> {
    return (prompt) => this.runMiniCompletion(prompt)
  }

  async generateTitle(message: string, options?: TitleOptions): Promise<string | undefined> {
    return this.askForTitle('generateTitle', buildTitlePrompt(message, options))
  }

  async regenerateTitle(
    messages: string[],
    lastAnswer: string,
    options?: TitleOptions,
  ): Promise<string | undefined> {
    return this.askForTitle('regenerateTitle', buildRegenerateTitlePrompt(messages, lastAnswer, options))
  }

  /**
   * A title is optional: a failed query or validation is logged under the given name and becomes
   * undefined. The await has to stay inside the try, or a rejected query would escape it.
   */
  private async askForTitle(name: string, prompt: string): Promise<string | undefined> {
    try {
      return validateTitle(await this.runMiniCompletion(prompt))
    } catch (error) {
      this.debug(`[${name}] Failed: ${(error as Error).message}`)
      return undefined
    }
  }

  /**
   * Disconnecting is started but not awaited, so the pool may still be closing on return. With no
   * pool the whole chain, catch included, is skipped.
   */
  destroy(): void {
    this.sourceManager.resetSeenSources()
    this.usageTracker.reset()
    this.config.mcpPool
      ?.disconnectAll()
      .catch((error: Error) => this.debug(`Failed to disconnect MCP pool: ${error.message}`))
    this.debug('Base agent destroyed')
  }

  /**
   * Goes through destroy, so a subclass that overrides destroy is covered by both calls.
   */
  dispose(): void {
    this.destroy()
  }
}
