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
  AcpMcpServer,
  AvailableCommandsSnapshot,
  ChatOptions,
  DadudBackend,
  EngineCapabilities,
  EngineSessionPage,
  LlmQueryRequest,
  LlmQueryResult,
  PromptAttachment,
  RewindResult,
  SessionHistory,
  SourceMcpServer,
} from '../core/agent-types'
import { BaseDadud } from '../core/base-dadud'
import { buildRecoveryContext } from '../core/context-blocks'
import type {
  OrvanSkillDeleteRequest,
  OrvanSkillEnableRequest,
  OrvanSkillInstallRequest,
} from '../core/engine-settings-types'
import type { PermissionMode } from '../permission-mode'
import { setPermissionMode } from '../permission-mode-state'
import { AvailableCommandsState } from './available-commands-state'
import { EngineConnection } from './engine-connection'
import { orvanAcpWithTimeout } from './engine-errors'
import { ORVAN_CLI_NOT_FOUND } from './engine-runtime'
import { EngineSession } from './engine-session'
import * as operations from './engine-session-operations'
import { EngineSessionSettings } from './engine-session-settings'
import { createEngineSettings } from './engine-settings'
import { asRecord, asRecords, asText } from './lenient-record'
import { buildAcpMcpServers } from './mcp-server-list'
import { MidTurnQueue } from './mid-turn-queue'
import { PermissionBridge } from './permission-bridge'
import { buildPromptBlocks, isSlashCommandPrompt, type ContentBlock } from './prompt-content'
import { buildSessionHistory } from './session-history'
import {
  buildOrvanAcpSpawnCommand,
  MID_TURN_QUEUE_DRAIN_METHOD,
  type SharedAcpProcessOptions,
} from './shared-engine-process'
import { persistOrvanTranscriptTextElements } from './transcript-text-elements'
import { TurnLoop } from './turn-loop'

const ABORT_WAIT_MS = 5000

/** The agent of one session, driven by the Orvan engine. It joins the parts that stand in the files beside it. */
export class OrvanDadud extends BaseDadud implements EngineCapabilities {
  readonly backendName = 'Orvan Code'
  override readonly supportsBranching = false

  private sourceMcpServers: Record<string, SourceMcpServer> = {}
  private extraMcpServers: AcpMcpServer[] = []
  private extraSystemPrompt = this.config.extraSystemPrompt ?? ''
  private readonly collectors: operations.UpdateCollectors = new Map()
  private readonly debugLine = (text: string) => this.debug(text)

  private readonly connection = new EngineConnection(() => this.getProcessOptions(), {
    onSessionUpdate: (params) => this.handleSessionUpdate(params),
    onPermissionRequest: (params) => this.handlePermissionRequest(params),
    onExtMethod: async (method, params) => this.handleExtMethod(method, params),
    onProcessExit: () => this.handleProcessExit(),
    onDebug: this.debugLine,
  })
  private readonly permissions = new PermissionBridge(this)
  private readonly commands = new AvailableCommandsState(
    (snapshot) => this.turns.show({ type: 'available_commands_update', ...snapshot }),
    this.debugLine,
  )
  private readonly settings = new EngineSessionSettings(this.config, this.connection, this)
  private readonly session = new EngineSession({
    config: this.config,
    connection: this.connection,
    settings: this.settings,
    commands: this.commands,
    getCwd: () => this.getCwd(),
    getMcpServers: () =>
      buildAcpMcpServers(this.config.poolServerUrl, this.sourceMcpServers, this.extraMcpServers),
    debug: this.debugLine,
  })
  private readonly midTurnQueue = new MidTurnQueue({
    buildBlocks: (message, attachments) => buildPromptBlocks(message, attachments, undefined, this.debugLine),
    onDrained: (ids) => this.config.onMidTurnMessagesDrained?.(ids),
    debug: this.debugLine,
  })
  private readonly turns = new TurnLoop({
    connection: this.connection,
    session: this.session,
    buildPrompt: (message, attachments) => this.buildPrompt(message, attachments),
    buildRecoveryContext: () => buildRecoveryContext(this.config.getRecoveryMessages?.()),
    getContextWindow: () => this.settings.getContextWindow(),
    onMessageRecorded: (engineSessionId, { textElements }) =>
      persistOrvanTranscriptTextElements(engineSessionId, this.getCwd(), textElements, this.debugLine),
    takeSourceRestart: () => this.consumePendingSourceActivationRestart(),
    stop: (reason) => this.forceAbort(reason),
    debug: this.debugLine,
  })

  override debug(text: string): void {
    super.debug(`[OrvanDadud] ${text}`)
  }

  private getProcessOptions(): SharedAcpProcessOptions {
    const { runtime, workspace, envOverrides } = this.config
    const cliPath = runtime?.paths.orvanCli
    if (!cliPath) throw new Error(ORVAN_CLI_NOT_FOUND)
    const command = buildOrvanAcpSpawnCommand(cliPath, runtime.paths.node)
    return { ...command, cwd: workspace.rootPath || this.getCwd(), envOverrides }
  }

  private getCwd(): string {
    return this.config.session?.workingDirectory || this.workingDirectory
  }

  // Turns

  protected async *chatImpl(
    message: string,
    attachments: PromptAttachment[],
    options: ChatOptions,
  ): AsyncGenerator<DadudBackendEvent> {
    this.midTurnQueue.clear()
    this.emitAutomationEvent('UserPromptSubmit', { prompt: message })
    yield* this.turns.run(message, attachments, options)
  }

  /** The engine finds its own skills, so none is read ahead of the turn. */
  protected resolveMentions(message: string): string {
    const withSkills = resolveEngineSkillMentions(message)
    const cleanMessage = resolveFileMentions(resolveSourceMentions(withSkills), this.getCwd()).trim()
    return cleanMessage || message.trim()
  }

  private buildPrompt(message: string, attachments: PromptAttachment[]): ContentBlock[] {
    const needsContext = this.extraSystemPrompt !== '' && !isSlashCommandPrompt(message, attachments)
    const context = needsContext ? { sessionId: this.ownSessionId, text: this.buildContext() } : undefined
    return buildPromptBlocks(message, attachments, context, this.debugLine)
  }

  private buildContext(): string {
    const { workspace, session, debugMode, systemPromptPreset } = this.config
    const systemPrompt = getSystemPrompt({
      workspaceRootPath: workspace.rootPath,
      workingDirectory: session?.workingDirectory,
      preset: systemPromptPreset,
      backendName: this.backendName,
      debugMode,
    })
    const plansFolderPath = getSessionPlansPath(workspace.rootPath, this.ownSessionId)
    const turnContext = this.promptBuilder.buildContextParts(
      { plansFolderPath },
      this.sourceManager.formatSourceState(),
    )
    return [systemPrompt, ...turnContext, this.extraSystemPrompt].filter(Boolean).join('\n\n')
  }

  isProcessing(): boolean {
    return this.turns.isRunning
  }

  async abort(reason?: string): Promise<void> {
    this.debug(`Orvan abort requested${reason ? `: ${reason}` : ''}`)
    await orvanAcpWithTimeout(this.stopTurn(), 'session/cancel', ABORT_WAIT_MS).catch((error: Error) =>
      this.debug(error.message),
    )
  }

  forceAbort(_reason: AbortReason): void {
    void this.stopTurn()
  }

  private stopTurn(): Promise<void> {
    this.emitAutomationEvent('Stop', {})
    this.turns.stop()
    this.midTurnQueue.clear()
    this.permissions.cancelAll()
    return this.turns.cancelPrompt()
  }

  enqueueMidTurnMessage(
    message: string,
    attachments: PromptAttachment[] = [],
    ids: { messageId?: string; optimisticMessageId?: string } = {},
  ): boolean {
    return this.turns.isRunning && this.midTurnQueue.add({ ...ids, message, attachments })
  }

  // What the engine says and asks

  private handleSessionUpdate(params: JsonRpcParams): void {
    const engineSessionId = asText(params.sessionId)
    const update = asRecord(params.update)
    if (engineSessionId === undefined) return
    const collect = this.collectors.get(engineSessionId)
    if (collect) return collect(update)

    const isOwn = engineSessionId === this.session.live
    if (update.sessionUpdate === 'available_commands_update') {
      // A new session announces its commands before this side knows its id.
      if (this.session.isOpening) this.commands.hold(engineSessionId, update)
      else if (isOwn) this.commands.receive(update)
    } else if (isOwn && this.turns.isPrompting) {
      if (update.sessionUpdate === 'current_mode_update') {
        this.settings.takeEngineMode(update.modeId ?? update.currentModeId)
      }
      this.turns.receive(update)
    }
  }

  private async handlePermissionRequest(params: JsonRpcParams): Promise<JsonRpcParams> {
    // Asked before the engine took note of the stop: nobody should have to answer it.
    const isStale = params.sessionId === this.session.live && this.turns.isWindingUp
    return isStale ? { outcome: { outcome: 'cancelled' } } : this.permissions.ask(params)
  }

  respondToPermission(
    ...[requestId, allowed, alwaysAllow, options]: Parameters<DadudBackend['respondToPermission']>
  ): void {
    this.permissions.respond(requestId, allowed, alwaysAllow, options?.answers)
  }

  private handleExtMethod(method: string, params: JsonRpcParams): JsonRpcParams {
    const isDrain = method === MID_TURN_QUEUE_DRAIN_METHOD && params.sessionId === this.session.live
    return isDrain && this.turns.isPrompting ? this.midTurnQueue.drain() : {}
  }

  /** The turn hears of it from its open request. */
  private handleProcessExit(): void {
    this.session.handleProcessExit()
    this.permissions.cancelAll()
  }

  // Settings of the session

  getSessionId(): string | undefined {
    return this.session.id
  }

  setSessionId(id: string | undefined): void {
    this.session.set(id)
  }

  override setModel(model: string, { persist = true }: { persist?: boolean } = {}): void {
    if (!this.settings.isKnownModel(model)) {
      this.debug(`Ignoring Orvan model switch for unavailable model: ${model}`)
      return
    }
    super.setModel(model)
    void this.settings.forwardModel(this.session.live, persist)
  }

  override setPermissionMode(mode: PermissionMode): void {
    this.settings.expectMode()
    super.setPermissionMode(mode)
    void this.settings.forwardMode(this.session.live)
  }

  override cyclePermissionMode(): PermissionMode {
    this.settings.expectMode()
    const mode = super.cyclePermissionMode()
    void this.settings.forwardMode(this.session.live)
    return mode
  }

  adoptPermissionMode(mode: PermissionMode): void {
    setPermissionMode(this.ownSessionId, mode)
    this.onPermissionModeChange?.(mode)
  }

  async setSessionDataSourceId(dataSourceId: string): Promise<void> {
    await this.settings.setDataSource(dataSourceId, this.session.live)
  }

  async setSessionDatabase(database: string): Promise<void> {
    await this.settings.setDatabase(database, this.session.live)
  }

  override async setSourceServers(
    mcpServers: Record<string, SourceMcpServer>,
    apiServers: Record<string, unknown>,
    intendedSlugs?: string[],
  ): Promise<void> {
    this.sourceMcpServers = mcpServers
    await super.setSourceServers(mcpServers, apiServers, intendedSlugs)
  }

  setExtraMcpServers(servers: AcpMcpServer[]): void {
    this.extraMcpServers = servers
  }

  setExtraSystemPrompt(text: string): void {
    this.extraSystemPrompt = text
  }

  override clearHistory(): void {
    super.clearHistory()
    this.session.forget()
  }

  override updateWorkingDirectory(path: string): void {
    super.updateWorkingDirectory(path)
    this.session.handleFolderChange()
  }

  // Operations on engine sessions

  async listSessions(
    options: { cwd?: string; cursor?: string; size?: number } = {},
  ): Promise<EngineSessionPage> {
    await this.connection.ensure()
    return operations.listSessions(this.connection, { ...options, cwd: options.cwd ?? this.getCwd() })
  }

  async loadSessionMessages(
    engineSessionId: string,
    options: { cwd?: string; isTurnRunning?: boolean } = {},
  ): Promise<SessionHistory> {
    await this.connection.ensure()
    const { updates } = asRecord(
      await this.connection.request(
        'orvan/session/loadUpdates',
        { sessionId: engineSessionId, cwd: options.cwd ?? this.getCwd() },
        { label: 'ext/orvan/session/loadUpdates' },
      ),
    )
    return buildSessionHistory({
      engineSessionId,
      updates: asRecords(updates),
      isTurnRunning: options.isTurnRunning ?? (this.turns.isRunning && engineSessionId === this.session.live),
      contextWindow: this.settings.getContextWindow(),
      debug: this.debugLine,
    })
  }

  async deleteBackendSession(sessionId: string, { cwd = this.getCwd() } = {}): Promise<boolean> {
    await this.connection.ensure()
    return operations.changeStoredSession(this.connection, 'deleteSession', { sessionId, cwd })
  }

  async renameBackendSession(
    sessionId: string,
    title: string,
    { cwd = this.getCwd() } = {},
  ): Promise<boolean> {
    await this.connection.ensure()
    return operations.changeStoredSession(this.connection, 'renameSession', { sessionId, title, cwd })
  }

  async rewindToUserTurn(targetTurnIndex: number): Promise<RewindResult> {
    if (!Number.isInteger(targetTurnIndex) || targetTurnIndex < 0) {
      throw new Error('targetTurnIndex must be a non-negative integer')
    }
    await this.connection.ensure()
    const sessionId = await this.session.ensure()
    return operations.rewindToUserTurn(this.connection, { sessionId, cwd: this.getCwd(), targetTurnIndex })
  }

  async refreshAvailableCommands(): Promise<AvailableCommandsSnapshot | undefined> {
    const wasLive = this.session.live !== undefined
    await this.connection.ensure()
    await this.session.ensure()
    if (!this.commands.snapshot && wasLive && !this.turns.isRunning) await this.session.reload()
    return this.commands.wait()
  }

  async queryLlm(request: LlmQueryRequest): Promise<LlmQueryResult> {
    return operations.queryLlm(
      {
        connection: this.connection,
        session: this.session,
        collectors: this.collectors,
        getCwd: () => this.getCwd(),
        getModel: () => this.getModel(),
        debug: this.debugLine,
      },
      request,
    )
  }

  // The engine's own settings

  private readonly engineSettings = createEngineSettings(async (method, params, timeoutMs) => {
    await this.connection.ensure()
    return asRecord(await this.connection.request(method, { cwd: this.getCwd(), ...params }, { timeoutMs }))
  })

  readonly getCoreSettings = this.engineSettings.getCoreSettings
  readonly setCoreSetting = this.engineSettings.setCoreSetting
  readonly setMcpServer = this.engineSettings.setMcpServer
  readonly removeMcpServer = this.engineSettings.removeMcpServer
  readonly setHook = this.engineSettings.setHook
  readonly removeHook = this.engineSettings.removeHook
  readonly setExtensionSetting = this.engineSettings.setExtensionSetting
  readonly getPermissionSettings = this.engineSettings.getPermissionSettings
  readonly setPermissionRules = this.engineSettings.setPermissionRules
  readonly listProviders = this.engineSettings.listProviders
  readonly connectProvider = this.engineSettings.connectProvider

  installSkill(request: OrvanSkillInstallRequest) {
    this.commands.invalidate('skill install')
    return this.engineSettings.installSkill(request)
  }

  deleteSkill(request: OrvanSkillDeleteRequest) {
    this.commands.invalidate('skill delete')
    return this.engineSettings.deleteSkill(request)
  }

  setSkillEnabled(request: OrvanSkillEnableRequest) {
    this.commands.invalidate('skill enabled state change')
    return this.engineSettings.setSkillEnabled(request)
  }

  override destroy(): void {
    if (this.turns.isRunning) this.forceAbort('internal_error')
    super.destroy()
    this.permissions.cancelAll()
    this.commands.clear()
    this.connection.release()
  }
}
