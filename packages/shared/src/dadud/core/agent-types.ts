import type { Workspace } from '../../config/workspaces/workspace-types'
import type { Message, MessageTextElement } from '../../sessions/message-types'
import type { TokenUsage } from '../../sessions/session-types'
import type { LoadedSource } from '../../sources/source-types'
import type { FileAttachment } from '../../utils/file-attachments'
import type { AvailableSkillDetail, AvailableSlashCommand, DadudBackendEvent } from '../backend-events'
import type { PermissionMode } from '../permission-mode'
import type { PermissionRequest } from '../permission-request'
import type { ThinkingLevel } from '../thinking-level'
import type {
  OrvanCoreSettingsSnapshot,
  OrvanHookDefinition,
  OrvanMcpServerConfig,
  OrvanPermissionRuleType,
  OrvanPermissionSettings,
  OrvanProviderCatalog,
  OrvanProviderConnectParams,
  OrvanProviderConnectResult,
  OrvanSettingsScope,
  OrvanSkillDeleteRequest,
  OrvanSkillDeleteResult,
  OrvanSkillEnableRequest,
  OrvanSkillEnableResult,
  OrvanSkillInstallRequest,
  OrvanSkillInstallResult,
} from './engine-settings-types'

/** The message shape of recovery contexts, branch seeds and summaries. */
export interface ContextMessage {
  type: 'user' | 'assistant'
  content: string
  timestamp?: number
  /** The calls that an answer rests on, each with what the tool was given. */
  calls?: string[]
}

export type AbortReason =
  | 'user_stop'
  | 'plan_submitted'
  | 'auth_request'
  | 'redirect'
  | 'source_activated'
  | 'timeout'
  | 'internal_error'

/** A message's attachment, with the copies that the session keeps of it. */
export interface PromptAttachment extends FileAttachment {
  storedPath?: string
  markdownPath?: string
  /** Of a picture that shows only the first of them. */
  pageCount?: number
}

/** A model that the engine offers. */
export interface EngineModel {
  id: string
  name: string
  shortName: string
  description: string
  provider: 'orvan'
  contextWindow?: number
  supportsThinking?: boolean
}

/** An MCP server as the engine takes it when a session is created or loaded. */
export type AcpMcpServer =
  | { name: string; command: string; args: string[]; env: { name: string; value: string }[] }
  | { type: string; name: string; url: string; headers: { name: string; value: string }[] }

/** A source's MCP server as the sources build it. */
export interface SourceMcpServer {
  type?: string
  command?: string
  args?: string[]
  env?: Record<string, string>
  /** Names of variables whose values are taken from this process. */
  envVars?: string[]
  url?: string
  headers?: Record<string, string>
  bearerTokenEnvVar?: string
}

export interface AgentMcpPool {
  /** Gives the slugs of the sources that could not be reached. */
  sync(mcpServers: Record<string, unknown>, apiServers?: Record<string, unknown>): Promise<string[]>
  disconnectAll(): Promise<void>
}

export interface AgentAutomationSystem {
  executeDadudEvent(event: string, input: Record<string, unknown>, signal?: AbortSignal): Promise<number>
}

/** The session's own settings; the agent writes `workingDirectory` and `sdkCwd` back into the record. */
export interface AgentSessionSettings {
  id: string
  workspaceRootPath?: string
  workingDirectory?: string
  /** The engine session to resume. */
  sdkSessionId?: string
  sdkCwd?: string
  /** By which days count, where it isn't the user's. */
  timeZone?: string
  permissionMode?: PermissionMode
  previousPermissionMode?: PermissionMode
  dataSourceId?: string
  database?: string
  model?: string
  llmConnection?: string
  createdAt?: number
  lastUsedAt?: number
}

export interface BackendRuntime {
  paths: { orvanCli?: string; node?: string }
}

export interface AgentDebugMode {
  enabled: boolean
  logFilePath?: string
}

export type SystemPromptPreset = 'default' | 'mini'

/** Everything that an agent is built with. The backend factory fills in the provider fields and the runtime. */
export interface DadudBackendConfig {
  workspace: Workspace
  session?: AgentSessionSettings
  model?: string
  miniModel?: string
  thinkingLevel?: ThinkingLevel | (string & {})
  debugMode?: AgentDebugMode
  systemPromptPreset?: SystemPromptPreset
  extraSystemPrompt?: string
  /** What may change between turns and the model has to know, such as the data source. */
  describeTurn?: () => string
  /** Whoever writes may sit at another machine, where another day begins. */
  getWritersTimeZone?: () => string | undefined
  isHeadless?: boolean
  skipConfigWatcher?: boolean
  enable1MContext?: boolean
  /** Laid over the engine's environment; agents with equal ones share an engine process. */
  envOverrides?: Record<string, string>
  mcpPool?: AgentMcpPool
  /** Serves the whole pool to the engine as one MCP server. */
  poolServerUrl?: string
  automationSystem?: AgentAutomationSystem
  initialSources?: {
    enabledSources: LoadedSource[]
    mcpServers: Record<string, unknown>
    apiServers: Record<string, unknown>
    enabledSlugs: string[]
  }

  provider?: 'orvan'
  providerType?: 'orvan'
  authType?: 'none'
  connectionSlug?: string
  runtime?: BackendRuntime

  /**
   * Told whenever an engine session has been created or loaded, and in which folder. The agent says nothing in the session
   * before this has completed.
   */
  onSdkSessionIdUpdate?: (engineSessionId: string, folder: string) => Promise<void> | void
  /** Told whenever the agent forgets its engine session. */
  onSdkSessionIdCleared?: () => void
  onAvailableModelsUpdate?: (models: EngineModel[], currentModelId?: string) => void
  /** Whether another model may answer in place of one that is gone. */
  mayChangeModel?: () => boolean
  /** Told when a turn has ended by itself: its message certainly stands in the engine's transcript. */
  onMessageRecorded?: (messageId: string) => void
  /** Ids of the messages that the engine took during a turn. */
  onMidTurnMessagesDrained?: (messageIds: string[], isCertain: boolean) => void
  onImageResize?: (path: string, maxSizeBytes: number) => Promise<string | undefined>

  /** Asked before each prompt: what the agent's session in the engine has missed of the conversation before it. */
  getRecoveryMessages?: (messageId?: string) => ContextMessage[] | undefined
  getBranchSeedMessages?: () => ContextMessage[] | undefined
  markBranchSeedApplied?: () => void
  getTransferredSessionSummary?: () => string | null | undefined
  markTransferredSessionSummaryApplied?: () => void
}

export interface ChatOptions {
  /** Names the message to the engine, which is later told by it where to go back to. */
  messageId?: string
  textElements?: MessageTextElement[]
}

export interface SpawnSessionRequest {
  prompt: string
  name?: string
  llmConnection?: string
  model?: string
  enabledSourceSlugs?: string[]
  permissionMode?: PermissionMode
  thinkingLevel?: ThinkingLevel
  labels?: string[]
  workingDirectory?: string
  attachments?: { path: string; name?: string }[]
}

export interface SpawnSessionResult {
  sessionId: string
  name: string
  status: 'started'
  connection?: string
  model?: string
  /** The paths of files that it did not get. */
  attachmentsLeftOut?: string[]
}

/** The callbacks that an owner sets on its agent; each starts unset. */
export interface AgentCallbacks {
  onPermissionRequest?: (request: PermissionRequest) => void
  onPermissionModeChange?: (mode: PermissionMode) => void
  /** Called by the owner's own source activation, never by the agent. */
  onSourceActivationRequest?: (sourceSlug: string) => Promise<boolean>
  onBackendAuthRequired?: (reason: string) => void
  onDebug?: (text: string) => void
}

export interface PendingSourceRestart {
  sourceSlug: string
  userMessage: string
}

export interface PostInitResult {
  authInjected: boolean
  authWarning?: string
  authWarningLevel?: 'info' | 'warning' | 'error'
}

export interface TitleOptions {
  /** Native name of the user's interface language. */
  language?: string
}

export interface LlmQueryRequest {
  prompt: string
  systemPrompt?: string
  model?: string
  outputSchema?: unknown
  maxTokens?: number
  temperature?: number
  /** Comes when nobody waits for the answer any more. */
  signal?: AbortSignal
}

export interface LlmQueryResult {
  text: string
  /** Why the answer ended early. */
  warning?: string
  model?: string
  inputTokens?: number
  outputTokens?: number
}

export interface AvailableCommandsSnapshot {
  availableCommands: AvailableSlashCommand[]
  availableSkills?: string[]
  availableSkillDetails?: AvailableSkillDetail[]
}

export interface SessionHistory extends Partial<AvailableCommandsSnapshot> {
  messages: Message[]
  /** That answered last, or was chosen since. */
  model?: string
  tokenUsage?: TokenUsage
}

export interface EngineSessionInfo {
  sessionId: string
  cwd: string
  title?: string
  createdAt: string | null
  updatedAt?: string
  startTime?: string
  preview?: string
  messageCount?: number
  gitBranch?: string
  /** Where its workspace's folder was when the session was last opened. */
  workspacePath?: string
  titleSource?: 'manual' | 'auto'
}

export interface SessionListQuery {
  cwd?: string
  cursor?: string
  size?: number
  /** Another workspace than the agent's own. */
  workspacePath?: string
  /** Just these, whatever their workspace. */
  sessionIds?: string[]
}

export interface EngineSessionPage {
  sessions: EngineSessionInfo[]
  /** Absent on the last page. */
  nextCursor?: string
}

/** What every agent does for its owner. */
export interface DadudBackend extends AgentCallbacks {
  readonly backendName: string
  readonly supportsBranching: boolean

  /** The app's session has taken another id. */
  setOwnSessionId(id: string): void
  /** Completes before the first turn. */
  postInit(): Promise<PostInitResult>
  /**
   * Runs one turn. The sequence ends with `complete`, except after a stop or a
   * `source_activated`, where it just ends. One turn at a time.
   */
  chat(
    message: string,
    attachments?: PromptAttachment[],
    options?: ChatOptions,
  ): AsyncGenerator<DadudBackendEvent>
  isProcessing(): boolean
  /** Asked before each call of a tool that the app serves: why the agent may not make it, in words for the model. */
  checkToolCall(toolName: string, input: Record<string, unknown>): Promise<string | undefined>
  /** Stops the turn and waits until the engine has taken note. */
  abort(reason?: string): Promise<void>
  /** Stops the turn at once. */
  forceAbort(reason: AbortReason): void
  interruptForHandoff(reason: AbortReason): void
  /** False: the message has to be sent again as a turn of its own. */
  redirect(message: string): boolean
  respondToPermission(
    requestId: string,
    allowed: boolean,
    alwaysAllow?: boolean,
    options?: { answers?: Record<string, string> },
  ): void

  /** The engine session's id, absent until there is one. */
  getSessionId(): string | undefined
  setSessionId(id: string | undefined): void
  clearHistory(): void
  getModel(): string
  /** Completes when the model is in force; nobody has to wait for that. */
  setModel(model: string, options?: { persist?: boolean }): void | Promise<void>
  getThinkingLevel(): ThinkingLevel
  setThinkingLevel(level: ThinkingLevel): void
  getPermissionMode(): PermissionMode
  setPermissionMode(mode: PermissionMode): void
  cyclePermissionMode(): PermissionMode
  getWorkspace(): Workspace
  setWorkspace(workspace: Workspace): void
  updateWorkingDirectory(path: string): void
  updateSdkCwd(path: string): void

  setSourceServers(
    mcpServers: Record<string, SourceMcpServer>,
    apiServers: Record<string, unknown>,
    intendedSlugs?: string[],
  ): Promise<void>
  getActiveSourceSlugs(): string[]
  getAllSources(): LoadedSource[]
  setAllSources(sources: LoadedSource[]): void
  markSourceUnseen(slug: string): void
  isSourceServerActive(slug: string): boolean
  getActiveSourceServerNames(): Set<string>
  setPendingSourceActivationRestart(pending: PendingSourceRestart): void
  /** The message of the running turn, without the blocks that the agent put in front of it. */
  getCurrentTurnUserMessage(): string | undefined
  applyBridgeUpdates(context: Record<string, unknown>): Promise<void>
  ensureBranchReady(): Promise<void>

  runMiniCompletion(prompt: string): Promise<string | undefined>
  queryLlm(request: LlmQueryRequest): Promise<LlmQueryResult>
  getSummarizeCallback(): (prompt: string) => Promise<string | undefined>
  generateTitle(message: string, options?: TitleOptions): Promise<string | undefined>
  regenerateTitle(messages: string[], lastAnswer: string, options?: TitleOptions): Promise<string | undefined>

  destroy(): void
  dispose(): void
}

/** What an agent over the Orvan engine offers besides; an owner probes for each before it calls it. */
export interface EngineCapabilities {
  /** False when no turn runs that could take the message. */
  enqueueMidTurnMessage(message: string, attachments?: PromptAttachment[], options?: ChatOptions): boolean
  /** For a message that the user stopped before `chat` was called with it: the engine learns what was said. */
  recordStoppedMessage(message: string, attachments?: PromptAttachment[], options?: ChatOptions): void
  /** Counts those that the engine was given as taken: it may have recorded them already. */
  settleMidTurnMessages(): void

  listSessions(options?: SessionListQuery): Promise<EngineSessionPage>
  /** `workspacePath` has to be said for a session of another workspace, `isTurnRunning` when another agent runs it. */
  loadSessionMessages(
    engineSessionId: string,
    options?: { cwd?: string; workspacePath?: string; isTurnRunning?: boolean },
  ): Promise<SessionHistory>
  deleteBackendSession(engineSessionId: string, options?: { cwd?: string }): Promise<boolean>
  renameBackendSession(engineSessionId: string, title: string, options?: { cwd?: string }): Promise<boolean>
  /** To before that message of the user. */
  rewindToUserTurn(messageId: string): Promise<void>
  refreshAvailableCommands(): Promise<AvailableCommandsSnapshot | undefined>
  learnModels(models: readonly EngineModel[]): void

  setExtraSystemPrompt(text: string): void
  setExtraMcpServers(servers: AcpMcpServer[]): void
  setSessionDataSourceId(dataSourceId: string): Promise<void>
  setSessionDatabase(database: string): Promise<void>

  getCoreSettings(): Promise<OrvanCoreSettingsSnapshot>
  setCoreSetting(scope: OrvanSettingsScope, key: string, value: unknown): Promise<OrvanCoreSettingsSnapshot>
  setMcpServer(
    scope: OrvanSettingsScope,
    name: string,
    server: OrvanMcpServerConfig,
  ): Promise<OrvanCoreSettingsSnapshot>
  removeMcpServer(scope: OrvanSettingsScope, name: string): Promise<OrvanCoreSettingsSnapshot>
  setHook(
    scope: OrvanSettingsScope,
    event: string,
    index: number | undefined,
    hook: OrvanHookDefinition,
  ): Promise<OrvanCoreSettingsSnapshot>
  removeHook(scope: OrvanSettingsScope, event: string, index: number): Promise<OrvanCoreSettingsSnapshot>
  setExtensionSetting(
    extensionId: string,
    settingKey: string,
    scope: OrvanSettingsScope,
    value: unknown,
  ): Promise<OrvanCoreSettingsSnapshot>
  getPermissionSettings(): Promise<OrvanPermissionSettings>
  setPermissionRules(
    scope: OrvanSettingsScope,
    ruleType: OrvanPermissionRuleType,
    rules: string[],
  ): Promise<OrvanPermissionSettings>
  /** By the user's rules, without asking. */
  mayReadFile(path: string): Promise<boolean>
  listProviders(): Promise<OrvanProviderCatalog>
  connectProvider(params: OrvanProviderConnectParams): Promise<OrvanProviderConnectResult>
  installSkill(request: OrvanSkillInstallRequest): Promise<OrvanSkillInstallResult>
  deleteSkill(request: OrvanSkillDeleteRequest): Promise<OrvanSkillDeleteResult>
  setSkillEnabled(request: OrvanSkillEnableRequest): Promise<OrvanSkillEnableResult>
}

export type Agent = DadudBackend & Partial<EngineCapabilities>
