/*
 * Ties one agent to its session in the engine and leaves the turns themselves to a subclass.
 * Requests go out through a connection to a process that other agents may share, and methods that
 * call the engine directly make sure first that it runs. Updates come back for all sessions of
 * that process and are sorted here: to a collector, to the command list or to the subclass. The
 * helper objects are built in field order and handed to one another, so that order matters. Model,
 * mode, folder and servers can change between turns, and helpers read them through callbacks.
 */
import type { JsonRpcParams } from '../../utils/json-rpc-peer'
import type { DadudBackendEvent } from '../backend-events'
import type {
  AcpMcpServer,
  AvailableCommandsSnapshot,
  EngineCapabilities,
  EngineModel,
  EngineSessionPage,
  SessionListQuery,
  LlmQueryRequest,
  LlmQueryResult,
  SessionHistory,
  SourceMcpServer,
} from '../core/agent-types'
import { getSessionDataPath } from '../../sessions/session-folders'
import { BaseDadud } from '../core/base-dadud'
import type {
  OrvanSkillDeleteRequest,
  OrvanSkillEnableRequest,
  OrvanSkillInstallRequest,
} from '../core/engine-settings-types'
import type { PermissionMode } from '../permission-mode'
import { setPermissionMode } from '../permission-mode-state'
import { AvailableCommandsState } from './session/available-commands-state'
import { EngineConnection } from './process/engine-connection'
import { ORVAN_CLI_NOT_FOUND } from './process/engine-runtime'
import { EngineSession } from './session/engine-session'
import * as operations from './session/engine-session-operations'
import { EngineSessionSettings } from './session/engine-session-settings'
import { createEngineSettings } from './settings/engine-settings'
import { loadHistoryUpdates } from './history/history-updates'
import { asRecord, asText, type LooseRecord } from './lenient-record'
import { buildAcpMcpServers } from './settings/mcp-server-list'
import { buildSessionHistory } from './history/session-history'
import { buildOrvanAcpSpawnCommand, type SharedAcpProcessOptions } from './process/shared-engine-process'

/** What an agent does in the engine beside its turns: its session there, the stored sessions, the settings. */
export abstract class EngineAgent
  extends BaseDadud
  implements
    Omit<
      EngineCapabilities,
      'enqueueMidTurnMessage' | 'recordStoppedMessage' | 'settleMidTurnMessages' | 'setExtraSystemPrompt'
    >
{
  private sourceMcpServers: Record<string, SourceMcpServer> = {}
  private extraMcpServers: AcpMcpServer[] = []
  /**
   * By engine session id. While an entry exists it takes all updates of that session, so a
   * replayed history or a side query doesn't show up as output of the turn.
   */
  private readonly collectors: operations.UpdateCollectors = new Map()
  /**
   * Stands above the fields that take it as a value; further down, they would get undefined.
   */
  protected readonly debugLine = (text: string) => this.debug(text)

  /**
   * The callbacks name `session`, which is only assigned further down. That works as long as the
   * connection doesn't call them while it is being constructed.
   */
  protected readonly connection = new EngineConnection(() => this.getProcessOptions(), {
    onSessionUpdate: (params) => this.handleSessionUpdate(params),
    onPermissionRequest: (params) => this.answerPermissionRequest(params),
    // `handleExtMethod` is synchronous; the async wrapper turns anything it throws into a rejected
    // promise.
    onExtMethod: async (method, params) => this.handleExtMethod(method, params),
    onProcessExit: () => {
      // The session deals with the exit before the subclass does, so the subclass's handler never
      // sees a session that hasn't heard of it.
      this.session.handleProcessExit()
      this.handleProcessExit()
    },
    onDebug: this.debugLine,
  })
  /**
   * Gets `this` while the fields below are still unset. It may keep the reference, but calls
   * through it have to wait until construction is over.
   */
  protected readonly settings = new EngineSessionSettings(this.config, this.connection, this)
  protected readonly commands = new AvailableCommandsState(
    (snapshot) => this.showEvent({ type: 'available_commands_update', ...snapshot }),
    this.debugLine,
  )
  protected readonly session = new EngineSession({
    config: this.config,
    connection: this.connection,
    settings: this.settings,
    commands: this.commands,
    // Functions instead of values, since folder and servers may change after the session object is
    // made.
    getCwd: () => this.resolvedCwd,
    getDataFolder: () => getSessionDataPath(this.config.workspace.rootPath, this.ownSessionId),
    isPrompting: () => this.isPrompting(),
    getMcpServers: () => this.getMcpServers(),
  })
  /**
   * Each settings call starts the process if need be. `params` is spread after `cwd`, so a call
   * can name another folder. An answer that isn't a record is left to `asRecord`, so the settings
   * code can count on getting one.
   */
  private readonly engineSettings = createEngineSettings(async (method, params, timeoutMs) => {
    await this.connection.ensureProcess()
    return asRecord(
      await this.connection.callAcp(method, { cwd: this.resolvedCwd, ...params }, { timeoutMs }),
    )
  })

  protected abstract isPrompting(): boolean
  /** An update of the agent's own session. */
  protected abstract receiveUpdate(update: LooseRecord): void
  protected abstract showEvent(event: DadudBackendEvent): void
  protected abstract answerPermissionRequest(params: JsonRpcParams): Promise<JsonRpcParams>
  protected abstract handleExtMethod(method: string, params: JsonRpcParams): JsonRpcParams
  protected abstract handleProcessExit(): void

  private getProcessOptions(): SharedAcpProcessOptions {
    const { runtime, workspace, envOverrides } = this.config
    const cliPath = runtime?.paths.orvanCli
    // Without a path to the engine there is nothing to start, so the error surfaces wherever the
    // connection asks for the options.
    if (!cliPath) throw new Error(ORVAN_CLI_NOT_FOUND)
    const command = buildOrvanAcpSpawnCommand(cliPath, runtime.paths.node)
    // The process itself runs in the workspace's root. The session's working directory travels
    // with the single requests as `cwd` instead.
    return { ...command, cwd: workspace.rootPath || this.resolvedCwd, envOverrides }
  }

  protected override get resolvedCwd(): string {
    // The session's own directory wins; an empty one counts as none.
    return this.config.session?.workingDirectory || this.workingDirectory
  }

  protected override get toolFolder(): string {
    return this.session.toolFolder
  }

  private getMcpServers(): AcpMcpServer[] {
    return buildAcpMcpServers(this.config.poolServerUrl, this.sourceMcpServers, this.extraMcpServers)
  }

  /** Each holder of the engine process hears of every session. */
  private handleSessionUpdate(params: JsonRpcParams): void {
    const engineSessionId = asText(params.sessionId)
    const update = asRecord(params.update)
    // An update that names no session can't be assigned to anyone and is dropped.
    if (engineSessionId === undefined) return
    const collect = this.collectors.get(engineSessionId)
    // Asked before anything else, even for the agent's own session: when the history of the live
    // session is loaded, its replay must not reach `receiveUpdate` as if it were new.
    if (collect) return collect(update)

    const isOwn = engineSessionId === this.session.live
    // Ordinary updates count only for the live session. Command lists are also taken while a
    // session is opening, whatever id they carry, and are held under that id until it is known
    // which one is meant.
    if (update.sessionUpdate !== 'available_commands_update') {
      if (isOwn) this.receiveUpdate(update)
    } else if (this.session.isOpening) {
      // A new session announces its commands before this side knows its id.
      this.commands.hold(engineSessionId, update)
    } else if (isOwn) {
      this.commands.handleAvailableCommandsUpdate(update)
    }
  }

  getSessionId(): string | undefined {
    return this.session.id
  }

  setSessionId(id: string | undefined): void {
    this.session.set(id)
  }

  learnModels(models: readonly EngineModel[]): void {
    this.settings.learnModels(models)
  }

  /** Completes when the engine has it. */
  override async setModel(model: string, { persist = true }: { persist?: boolean } = {}): Promise<void> {
    // A switch to an unknown model isn't an error: the promise resolves, and the old model stays.
    if (!this.settings.isKnownAvailableModel(model)) {
      this.debug(`Ignoring Orvan model switch for unavailable model: ${model}`)
      return
    }
    // `forwardModel` isn't given the model, only the session, so the new one has to be in place
    // before it is called.
    void super.setModel(model)
    await this.settings.forwardModel(this.session.live, persist)
  }

  override setPermissionMode(mode: PermissionMode): void {
    // The settings are told before the base class changes the mode, and the new mode is forwarded
    // after that. `cyclePermissionMode` keeps the same order. Unlike `setModel`, neither waits for
    // the engine.
    this.settings.expectMode()
    super.setPermissionMode(mode)
    void this.settings.forwardPermissionMode(this.session.live)
  }

  override cyclePermissionMode(): PermissionMode {
    this.settings.expectMode()
    const mode = super.cyclePermissionMode()
    void this.settings.forwardPermissionMode(this.session.live)
    return mode
  }

  adoptPermissionMode(mode: PermissionMode): void {
    // Calls the imported function, not the method above. The mode is stored and reported to the
    // listener, but not sent to the engine, so adopting the engine's own mode starts no round
    // trip.
    setPermissionMode(this.ownSessionId, mode)
    this.onPermissionModeChange?.(mode)
  }

  async setSessionDataSourceId(dataSourceId: string): Promise<void> {
    await this.settings.setDataSource(dataSourceId, this.session.live)
  }

  async setSessionDatabase(database: string): Promise<void> {
    await this.settings.setDatabase(database, this.session.live)
  }

  /** Like the extra servers, they reach the engine when a session is next created or loaded. */
  override async setSourceServers(
    mcpServers: Record<string, SourceMcpServer>,
    apiServers: Record<string, unknown>,
    intendedSlugs?: string[],
  ): Promise<void> {
    // Replaces the earlier set, and does so before the await: a session opened in the meantime
    // already gets the new servers.
    this.sourceMcpServers = mcpServers
    await super.setSourceServers(mcpServers, apiServers, intendedSlugs)
  }

  setExtraMcpServers(servers: AcpMcpServer[]): void {
    this.extraMcpServers = servers
  }

  override clearHistory(): void {
    super.clearHistory()
    // The engine's session goes along with the local history; otherwise the next turn could go on
    // from what was just cleared.
    this.session.forget()
  }

  override updateWorkingDirectory(path: string): void {
    super.updateWorkingDirectory(path)
    this.session.leaveOldFolder()
  }

  async listSessions(options: SessionListQuery = {}): Promise<EngineSessionPage> {
    await this.connection.ensureProcess()
    // `cwd` comes after the spread, so an explicit undefined also falls back to the agent's
    // folder.
    return operations.listSessions(this.connection, { ...options, cwd: options.cwd ?? this.resolvedCwd })
  }

  async loadSessionMessages(
    engineSessionId: string,
    options: { cwd?: string; workspacePath?: string; isTurnRunning?: boolean } = {},
  ): Promise<SessionHistory> {
    await this.connection.ensureProcess()
    // By default a turn counts as running only if this agent is busy and the history asked for is
    // that of its live session. A caller who knows better can say so, for instance when another
    // agent runs the session.
    const { isTurnRunning = this.isProcessing() && engineSessionId === this.session.live } = options
    const updates = await loadHistoryUpdates({
      connection: this.connection,
      collectors: this.collectors,
      engineSessionId,
      cwd: options.cwd ?? this.resolvedCwd,
      workspacePath: options.workspacePath ?? this.config.workspace.rootPath,
      mcpServers: this.getMcpServers(),
      isTurnRunning,
      debug: this.debugLine,
    })
    // Gets the same `isTurnRunning` as the loading step, so both treat an unfinished last turn
    // alike.
    return buildSessionHistory({
      engineSessionId,
      updates,
      isTurnRunning,
      contextWindow: this.settings.getCurrentModelContextWindow(),
      debug: this.debugLine,
    })
  }

  async deleteBackendSession(sessionId: string, { cwd = this.resolvedCwd } = {}): Promise<boolean> {
    await this.connection.ensureProcess()
    // Works on a stored session by its id, so the agent needs no open session of its own. Renaming
    // does the same.
    return operations.changeStoredSession(this.connection, 'deleteSession', { sessionId, cwd })
  }

  async renameBackendSession(
    sessionId: string,
    title: string,
    { cwd = this.resolvedCwd } = {},
  ): Promise<boolean> {
    await this.connection.ensureProcess()
    return operations.changeStoredSession(this.connection, 'renameSession', { sessionId, title, cwd })
  }

  /** To before the message. */
  async rewindToUserTurn(messageId: string): Promise<void> {
    await this.connection.ensureProcess()
    // Unlike deleting and renaming, this concerns the agent's own session, which therefore has to
    // be open first.
    const sessionId = await this.session.ensureOrvanSession()
    await operations.rewindToUserTurn(this.connection, { sessionId, cwd: this.resolvedCwd, messageId })
  }

  async refreshAvailableCommands(): Promise<AvailableCommandsSnapshot | undefined> {
    // Has to be read before `ensureOrvanSession`, which may open a session. Read later, it would
    // be true for one just opened too, and that one would be loaded a second time although it
    // announces its commands by itself.
    const wasLive = this.session.live !== undefined
    await this.connection.ensureProcess()
    await this.session.ensureOrvanSession()
    // Loading repeats the session's history, which must not run into a turn.
    if (!this.commands.snapshot && wasLive && !this.isProcessing())
      await this.session.reloadCurrentSessionForAvailableCommands()
    return this.commands.waitForAvailableCommandsSnapshot()
  }

  async queryLlm(request: LlmQueryRequest): Promise<LlmQueryResult> {
    // Shares the `collectors` map, through which updates of a session can be gathered apart from
    // the running turn. The agent's own model goes along for the query to use.
    const { connection, session, collectors, debugLine: debug } = this
    const query = { connection, session, collectors, debug, cwd: this.resolvedCwd, ownModel: this.getModel() }
    return operations.queryLlm(query, request)
  }

  /**
   * These are plain references taken at construction, so `engineSettings` has to be assigned above
   * them. Called on the agent, they get the agent as `this`, so they must not count on their
   * original object.
   */
  readonly getCoreSettings = this.engineSettings.getCoreSettings
  readonly setCoreSetting = this.engineSettings.setCoreSetting
  readonly setMcpServer = this.engineSettings.setMcpServer
  readonly removeMcpServer = this.engineSettings.removeMcpServer
  readonly setHook = this.engineSettings.setHook
  readonly removeHook = this.engineSettings.removeHook
  readonly setExtensionSetting = this.engineSettings.setExtensionSetting
  readonly getPermissionSettings = this.engineSettings.getPermissionSettings
  readonly setPermissionRules = this.engineSettings.setPermissionRules
  readonly mayReadFile = this.engineSettings.mayReadFile
  readonly listProviders = this.engineSettings.listProviders
  readonly connectProvider = this.engineSettings.connectProvider

  installSkill(request: OrvanSkillInstallRequest) {
    // Done before the request and not after it, so that nobody takes the old list for current
    // while the engine works. If the request fails, the list is invalid all the same, which costs
    // no more than asking again. The two methods below do likewise.
    this.commands.invalidateAvailableCommandsSnapshot('skill install')
    return this.engineSettings.installSkill(request)
  }

  deleteSkill(request: OrvanSkillDeleteRequest) {
    this.commands.invalidateAvailableCommandsSnapshot('skill delete')
    return this.engineSettings.deleteSkill(request)
  }

  setSkillEnabled(request: OrvanSkillEnableRequest) {
    this.commands.invalidateAvailableCommandsSnapshot('skill enabled state change')
    return this.engineSettings.setSkillEnabled(request)
  }

  override destroy(): void {
    super.destroy()
    this.commands.clear()
    // Comes last, so that the base class can still use the connection while it shuts down. Only
    // this agent's hold is given up; others may still use the process.
    this.connection.release()
  }
}
