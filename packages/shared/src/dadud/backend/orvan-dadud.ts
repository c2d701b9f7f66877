import { trimMessage } from '@lumet/core/trim-message'
import {
  resolveEngineSkillMentions,
  resolveFileMentions,
  resolveSourceMentions,
} from '../../mentions/bracket-mentions'
import { getSystemPrompt } from '../../prompts/system-prompt'
import { getSessionPlansPath } from '../../sessions/session-folders'
import type { JsonRpcParams } from '../../utils/json-rpc-peer'
import type { DadudBackendEvent } from '../backend-events'
import type {
  AbortReason,
  ChatOptions,
  DadudBackend,
  EngineCapabilities,
  PendingSourceRestart,
  PromptAttachment,
} from '../core/agent-types'
import { isCompactCommand } from '../compact-command'
import { buildRecoveryContext } from '../core/context-blocks'
import { FILE_WRITE_TOOLS } from '../policy/merged-permissions'
import { toPolicyInput, type ToolCall, type ToolVerdict } from '../policy/tool-gate'
import { EngineAgent } from './engine-agent'
import { orvanAcpWithTimeout } from './process/engine-errors'
import { asRecord, asText, type LooseRecord } from './lenient-record'
import { extractUsage } from './turns/token-usage'
import { MidTurnQueue } from './turns/mid-turn-queue'
import { PermissionBridge } from './turns/permission-bridge'
import {
  buildPromptBlocks,
  isSlashCommandPrompt,
  type ContentBlock,
  type HiddenContext,
} from './turns/prompt-content'
import { MID_TURN_QUEUE_DRAIN_METHOD } from './process/shared-engine-process'
import { persistOrvanTranscriptTextElements } from './history/transcript-text-elements'
import { TurnLoop, type ToolResultEvent } from './turns/turn-loop'

const ABORT_WAIT_MS = 5000

/** The conversation goes on from here, and nobody interrupted it. */
const HANDOVERS: readonly AbortReason[] = ['plan_submitted', 'auth_request', 'source_activated']

/** The agent of one session, whose turns the Orvan engine runs. */
export class OrvanDadud extends EngineAgent implements EngineCapabilities {
  readonly backendName = 'Orvan Code'

  private extraSystemPrompt = this.config.extraSystemPrompt ?? ''
  private readonly permissions = new PermissionBridge(this)
  private readonly midTurnQueue = new MidTurnQueue({
    buildBlocks: (...message) => buildPromptBlocks(...message, this.debugLine),
    onDrained: (...drained) => this.config.onMidTurnMessagesDrained?.(...drained),
    debug: this.debugLine,
  })
  /** Of the running turn, for their badges. */
  private midTurnMessages: ChatOptions[] = []
  private lastMessageId?: string
  private readonly turns = new TurnLoop({
    connection: this.connection,
    session: this.session,
    isCommand: (message, attachments) => this.isCommand(message, attachments),
    buildPrompt: (...prompt) => this.buildPrompt(...prompt),
    buildRecoveryContext: (messageId) => buildRecoveryContext(this.config.getRecoveryMessages?.(messageId)),
    getContextWindow: () => this.settings.getCurrentModelContextWindow(),
    onMessageRecorded: (engineSessionId, options, isCertain) => {
      if (isCertain && options.messageId) this.config.onMessageRecorded?.(options.messageId)
      this.midTurnQueue.confirm(undefined, isCertain)
      for (const each of [options, ...this.midTurnMessages]) {
        persistOrvanTranscriptTextElements(engineSessionId, this.resolvedCwd, each, this.debugLine)
      }
    },
    takeSourceRestart: (result) => this.takeSourceRestart(result),
    onToolResult: (result) => this.noteToolResult(result),
    stop: (reason) => this.forceAbort(reason),
    debug: this.debugLine,
  })

  override debug(text: string): void {
    super.debug(`[OrvanDadud] ${text}`)
  }

  protected async *chatImpl(
    message: string,
    attachments: PromptAttachment[],
    options: ChatOptions,
  ): AsyncGenerator<DadudBackendEvent> {
    this.midTurnQueue.clear()
    this.midTurnMessages = []
    // What was told beside a message is replaced when that is sent again, as after a failure.
    if (options.messageId && options.messageId === this.lastMessageId) this.sourceManager.resetSeenSources()
    this.lastMessageId = options.messageId
    this.emitAutomationEvent('UserPromptSubmit', { prompt: message })
    yield* this.turns.run(message, attachments, options)
    this.usageTracker.recordTurnComplete()
  }

  recordStoppedMessage(
    message: string,
    attachments: PromptAttachment[] = [],
    options: ChatOptions = {},
  ): void {
    this.turns.record(this.addKnowledge(this.resolveMentions(message)), attachments, options)
  }

  /** A stopped message that is still on its way would come back behind it. */
  override async rewindToUserTurn(messageId: string): Promise<void> {
    await this.turns.waitForStoppedPrompt()
    // The engine has heard nothing of the conversation yet.
    if (this.session.id === undefined) return
    this.forgetSources()
    return super.rewindToUserTurn(messageId)
  }

  /** What the model was told of the sources, and the guides that it has read, may be gone from its view. */
  private forgetSources(): void {
    this.sourceManager.resetSeenSources()
    this.toolGate.prerequisites.resetReadState()
  }

  /** The engine finds its own skills, so none has to be read ahead of the turn. */
  protected resolveMentions(message: string): string {
    const withSkills = resolveEngineSkillMentions(message)
    const cleanMessage = resolveFileMentions(resolveSourceMentions(withSkills), this.resolvedCwd)
    return trimMessage(cleanMessage) || trimMessage(message)
  }

  setExtraSystemPrompt(text: string): void {
    this.extraSystemPrompt = text
  }

  /** The model answers to a skill, and to a name that the engine doesn't know: it needs all that it is told otherwise. */
  private isCommand(message: string, attachments: PromptAttachment[]): boolean {
    const name = /^\s*\/(\S+)/.exec(message)?.[1] ?? ''
    const { availableCommands, availableSkills } = this.commands.snapshot ?? {}
    const isSkill = availableSkills?.includes(name)
    const isKnown = availableCommands?.some((command) => command.name === name) ?? true
    return !isSkill && isKnown && isSlashCommandPrompt(message, attachments)
  }

  private buildPrompt(message: string, attachments: PromptAttachment[], isToAnswer: boolean): ContentBlock[] {
    const needsContext = isToAnswer && this.extraSystemPrompt !== '' && !this.isCommand(message, attachments)
    const context = needsContext ? this.buildLumetContext() : undefined
    return buildPromptBlocks(message, attachments, context, this.debugLine)
  }

  private buildLumetContext(): HiddenContext {
    const { workspace, session, debugMode, systemPromptPreset } = this.config
    const systemPrompt = getSystemPrompt({
      workspaceRootPath: workspace.rootPath,
      workingDirectory: session?.workingDirectory,
      preset: systemPromptPreset,
      backendName: this.backendName,
      debugMode,
    })
    const plansFolderPath = getSessionPlansPath(workspace.rootPath, this.ownSessionId)
    const sources = this.sourceManager.formatSourceState()
    const join = (parts: string[]) => parts.filter(Boolean).join('\n\n')
    return {
      sessionId: this.ownSessionId,
      // What differs from chat to chat stands last: a new one can go on from the cache of the others.
      lasting: join([systemPrompt, this.extraSystemPrompt, ...this.promptBuilder.buildPlaceParts()]),
      ofTurn: join([
        ...this.promptBuilder.buildContextParts({ sessionId: this.ownSessionId, plansFolderPath }, sources),
        this.config.describeTurn?.() ?? '',
      ]),
    }
  }

  /** Some tools may be used only once their guide has been read. */
  private noteToolResult({ toolName, input, isError }: ToolResultEvent): void {
    // Who has written it knows it, too.
    if ((toolName === 'Read' || FILE_WRITE_TOOLS.has(toolName ?? '')) && input && !isError) {
      this.toolGate.prerequisites.trackReadTool(input, this.toolFolder)
    }
  }

  judgeToolCall(call: ToolCall): Promise<ToolVerdict> {
    return this.toolGate.runPreToolUseChecks(this.asPolicyCall(call))
  }

  rememberToolCall(call: ToolCall): void {
    this.toolGate.remember(this.asPolicyCall(call))
  }

  private asPolicyCall(call: ToolCall): ToolCall {
    return { ...call, input: toPolicyInput(call.toolName, call.input, this.toolFolder) }
  }

  /** Also for a model that calls a tool of a source which the session doesn't use yet. */
  private async takeSourceRestart(event: ToolResultEvent): Promise<PendingSourceRestart | undefined> {
    const pending = this.consumePendingSourceActivationRestart()
    const userMessage = this.getCurrentTurnUserMessage()
    // A server of the engine's settings may have the name of a source, and its tools fail for other reasons.
    const isMissing = event.isError && /There is no tool |Unknown MCP proxy tool/.test(event.result)
    if (pending || !isMissing || !userMessage) return pending
    const sourceSlug = this.sourceManager.detectInactiveSource(event.toolName ?? '', event.result)
    const isActivated = sourceSlug && (await this.onSourceActivationRequest?.(sourceSlug))
    return isActivated ? { sourceSlug, userMessage } : undefined
  }

  isProcessing(): boolean {
    return this.turns.isRunning
  }

  async abort(reason?: string): Promise<void> {
    this.debug(`Orvan abort requested${reason ? `: ${reason}` : ''}`)
    await orvanAcpWithTimeout(this.stopTurn('user_stop'), 'session/cancel', ABORT_WAIT_MS).catch(
      (error: Error) => this.debug(error.message),
    )
  }

  forceAbort(reason: AbortReason): void {
    void this.stopTurn(reason)
  }

  private stopTurn(reason: AbortReason): Promise<void> {
    this.emitAutomationEvent('Stop', {})
    this.turns.stop(reason === 'user_stop')
    this.midTurnQueue.clear()
    this.permissions.cancelPendingPermissions()
    return this.turns.cancelPrompt(HANDOVERS.includes(reason))
  }

  enqueueMidTurnMessage(
    message: string,
    attachments: PromptAttachment[] = [],
    { textElements, messageId }: ChatOptions = {},
  ): boolean {
    // A command is no part of a conversation: it runs when the turn is over.
    if (!this.turns.isRunning || isCompactCommand(message)) return false
    const ofTurn = this.promptBuilder.getTimeOfNewDay()
    const isTaken = this.midTurnQueue.add({
      messageId,
      message: this.resolveMentions(message),
      attachments,
      context: ofTurn ? { sessionId: this.ownSessionId, lasting: '', ofTurn } : undefined,
    })
    if (isTaken && messageId) this.midTurnMessages.push({ messageId, textElements })
    return isTaken
  }

  settleMidTurnMessages(): void {
    this.midTurnQueue.confirm(undefined, false)
  }

  protected handleExtMethod(method: string, params: JsonRpcParams): JsonRpcParams {
    const isDrain = method === MID_TURN_QUEUE_DRAIN_METHOD && params.sessionId === this.session.live
    return isDrain && this.turns.isPrompting ? this.midTurnQueue.drain() : {}
  }

  protected isPrompting(): boolean {
    return this.turns.isPrompting
  }

  protected receiveUpdate(update: LooseRecord): void {
    if (!this.turns.isPrompting) return this.turns.receiveLastWords(update)
    if (update.sessionUpdate === 'user_message_chunk') {
      return this.midTurnQueue.confirm(asText(asRecord(update._meta).messageId))
    }
    if (update.sessionUpdate === 'current_mode_update') {
      this.settings.applyAcpPermissionMode(update.modeId ?? update.currentModeId)
    }
    if (update.sessionUpdate === 'compaction_update') this.forgetSources()
    this.noteUsage(update)
    this.turns.receive(update)
  }

  private noteUsage(update: LooseRecord): void {
    const usage = extractUsage(update)
    if (!usage) return
    const contextWindow = this.settings.getCurrentModelContextWindow()
    if (contextWindow && contextWindow !== this.usageTracker.getContextWindow()) {
      this.usageTracker.setContextWindow(contextWindow)
    }
    const { inputTokens, cacheReadTokens = 0, cacheCreationTokens = 0 } = usage
    // The engine counts what the cache held as input.
    const uncached = Math.max(0, inputTokens - cacheReadTokens - cacheCreationTokens)
    this.usageTracker.recordMessageUsage({ ...usage, inputTokens: uncached })
  }

  protected showEvent(event: DadudBackendEvent): void {
    this.turns.show(event)
  }

  protected async answerPermissionRequest(params: JsonRpcParams): Promise<JsonRpcParams> {
    // Asked before the engine took note of a stop: nobody should have to answer it.
    const isStale = params.sessionId === this.session.live && this.turns.isWindingUp
    return isStale ? { outcome: { outcome: 'cancelled' } } : this.permissions.handlePermissionRequest(params)
  }

  respondToPermission(...answer: Parameters<DadudBackend['respondToPermission']>): void {
    const [requestId, allowed, alwaysAllow, options] = answer
    this.permissions.respond(requestId, allowed, alwaysAllow, options?.answers)
  }

  /** A running turn hears of it from its open request. */
  protected handleProcessExit(): void {
    // What it was given and did not record, nobody has.
    this.midTurnQueue.clear()
    this.permissions.cancelPendingPermissions()
  }

  override destroy(): void {
    if (this.isProcessing()) this.forceAbort('internal_error')
    this.permissions.cancelPendingPermissions()
    super.destroy()
  }
}
