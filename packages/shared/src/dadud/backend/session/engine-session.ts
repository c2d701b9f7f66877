import type { AcpMcpServer, DadudBackendConfig } from '../../core/agent-types'
import type { AvailableCommandsState } from './available-commands-state'
import type { EngineConnection } from '../process/engine-connection'
import type { EngineSessionSettings } from './engine-session-settings'
import { asRecord, asText, type LooseRecord } from '../lenient-record'

const SESSION_TIMEOUT_MS = 60_000

export interface EngineSessionParts {
  config: DadudBackendConfig
  connection: EngineConnection
  settings: EngineSessionSettings
  commands: AvailableCommandsState
  getCwd(): string
  /** Where results go that name no folder. */
  getDataFolder(): string
  getMcpServers(): AcpMcpServer[]
  /** Whether the engine works on a prompt of this agent. */
  isPrompting(): boolean
}

/** The engine session that an agent drives: opened when first needed, loaded again after a restart or a crash. */
export class EngineSession {
  /** Open in the running engine process. */
  private liveId: string | undefined
  private storedId: string | undefined
  private folder: string | undefined
  private opening: Promise<string> | undefined
  /** Rises with every change that an opening under way must not undo. */
  private version = 0

  constructor(private readonly parts: EngineSessionParts) {
    this.storedId = parts.config.session?.sdkSessionId
  }

  get id(): string | undefined {
    return this.liveId ?? this.storedId
  }

  get live(): string | undefined {
    return this.liveId
  }

  /** Where the agent's tools work: another folder counts from the next turn on. */
  get toolFolder(): string {
    return (this.parts.isPrompting() && this.folder) || this.parts.getCwd()
  }

  get isOpening(): boolean {
    return this.opening !== undefined
  }

  /** Callers at the same time share one opening; a failed one is forgotten. */
  async ensureOrvanSession(): Promise<string> {
    this.leaveOldFolder()
    const id = await this.share(() => (this.liveId === undefined ? this.open() : this.reuse(this.liveId)))
    // The user may have changed the folder meanwhile, and nobody would hear what this session says.
    return id === this.liveId ? id : this.ensureOrvanSession()
  }

  /** Makes the engine announce the session's commands again. Not while a turn runs. */
  async reloadCurrentSessionForAvailableCommands(): Promise<void> {
    if (this.liveId !== undefined) await this.share(() => this.open())
  }

  /** In place of a session that the engine cannot load. Its id is kept until the new one is there. */
  async startAfresh(): Promise<string> {
    return this.share(() => this.open(true))
  }

  private share(open: () => Promise<string>): Promise<string> {
    this.opening ??= open().finally(() => {
      this.opening = undefined
      this.parts.commands.flushPendingAvailableCommandsUpdate(this.liveId)
    })
    return this.opening
  }

  private async reuse(id: string): Promise<string> {
    const { settings } = this.parts
    const [, hasModel] = await Promise.all([settings.repeatDataSource(id), settings.applySessionSettings(id)])
    // Taken out of the settings: loading tells which one answers in its place. A running turn ends without it, since
    // another provider would read what this one was told.
    return hasModel || this.parts.isPrompting() ? id : this.open()
  }

  private async open(isAfresh = false): Promise<string> {
    const { version } = this
    const storedId = isAfresh ? undefined : this.storedId
    const cwd = this.parts.getCwd()
    const _meta = { ...this.parts.settings.buildSessionMeta(), data_folder: this.parts.getDataFolder() }
    const result = await this.send(storedId === undefined ? 'session/new' : 'session/load', {
      ...(storedId !== undefined && { sessionId: storedId }),
      cwd,
      mcpServers: this.parts.getMcpServers(),
      _meta,
    })
    if (version !== this.version) return this.open(isAfresh)
    const id = storedId ?? asText(result.sessionId)
    if (id === undefined) throw new Error('Orvan ACP did not return a sessionId')
    if (isAfresh) this.parts.config.onSdkSessionIdCleared?.()
    await this.adopt(id, cwd, result)
    return id
  }

  private async adopt(id: string, folder: string, result: LooseRecord): Promise<void> {
    const { config, connection, settings } = this.parts
    this.liveId = this.storedId = id
    this.folder = folder
    connection.registerAcpSession(id)
    settings.recordSessionModels(result)
    settings.applyAcpPermissionMode(asRecord(result.modes).currentModeId)
    // Before anything is said in it: else a crash would leave the conversation with two sessions.
    await config.onSdkSessionIdUpdate?.(id, folder)
    await settings.applySessionSettings(id)
  }

  /** A session of its own for a single question: without tools, and for its asker to delete. */
  async createEphemeralSession(): Promise<string> {
    const result = await this.send('session/new', { cwd: this.parts.getCwd(), mcpServers: [] })
    const id = asText(result.sessionId)
    if (id === undefined) throw new Error('Orvan ACP did not return a sessionId for mini completion')
    this.parts.connection.registerAcpSession(id)
    return id
  }

  private async send(method: string, params: LooseRecord): Promise<LooseRecord> {
    return asRecord(await this.parts.connection.callAcp(method, params, { timeoutMs: SESSION_TIMEOUT_MS }))
  }

  set(id: string | undefined): void {
    this.version++
    if (this.liveId !== undefined) this.parts.connection.unregisterAcpSession(this.liveId)
    this.liveId = this.storedId = id
    this.folder = this.parts.getCwd()
    if (id !== undefined) this.parts.connection.registerAcpSession(id)
  }

  /** The next turn begins a new engine session. */
  forget(): void {
    this.set(undefined)
    this.parts.commands.clear()
    this.parts.config.onSdkSessionIdCleared?.()
  }

  /** The next turn loads the session in the new folder, with all that was said. A running one ends in the old. */
  leaveOldFolder(): void {
    if (this.liveId === undefined || this.folder === this.parts.getCwd() || this.parts.isPrompting()) return
    this.version++
    this.liveId = undefined
    // Each folder has skills of its own.
    this.parts.commands.clear()
  }

  /** A new engine process has to load the session again, with its MCP servers. */
  handleProcessExit(): void {
    this.liveId = undefined
  }
}
