import type {
  LlmConnection,
  LlmConnectionWithStatus,
  NetworkProxySettings,
  SendMessageKey,
  ServerConfig,
} from '@lumet/shared/config/config-types'
import type { SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import type {
  OrvanMemoryPaths,
  OrvanMemoryPathTarget,
  OrvanMemorySettings,
} from '@lumet/shared/config/engine-memory-settings'
import type { PresetTheme, ThemeOverrides, ThemePreferences } from '@lumet/shared/config/appearance/themes'
import type { RemoteServerConfig, Workspace } from '@lumet/shared/config/workspaces/workspace-types'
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
} from '@lumet/shared/dadud/core/engine-settings-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type {
  GitBashStatus,
  RemoteConnectionTestResult,
  ServerStatus,
  SetupNeeds,
  SuccessResult,
  UpdateInfo,
  WorkspaceInfo,
  WorkspaceSettings,
} from '@lumet/shared/protocol/app-requests'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import { RECONNECTED_CHANNEL } from '@lumet/shared/protocol/connection-state'
import type { DeepLinkTarget } from '@lumet/shared/protocol/deep-link'
import type { DirectoryListingResult, FileSearchResult } from '@lumet/shared/protocol/file-requests'
import type {
  MessagingBinding,
  MessagingPlatform,
  MessagingPlatformRuntimeInfo,
  WhatsAppUiEvent,
} from '@lumet/shared/protocol/messaging-types'
import type { SessionCommand } from '@lumet/shared/protocol/session-commands'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type {
  CreateSessionOptions,
  CredentialResponse,
  MessageRange,
  PermissionModeState,
  PermissionResponseOptions,
  SendMessageOptions,
  SessionFile,
  SessionSearchResult,
} from '@lumet/shared/protocol/session-requests'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { PendingPlanExecution } from '@lumet/shared/sessions/session-types'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import type { ViewConfig } from '@lumet/shared/views/view-types'
import type {
  CloudAccessKey,
  TavrelConnectionTestResult,
  TavrelDataSourceConfig,
  TavrelDataSourceRecord,
  TavrelToolResult,
} from '@lumet/shared/warehouse/data-source-types'
import type { ChannelMap, InvokeEntry, ListenerEntry, UntypedMethod } from './build-client-api'
import type { WorkspaceSwitchResult } from './routed-client'

/**
 * Every page method that is a call or a subscription, with its channel and its type. Methods that have no type here
 * take anything, and their callers say what they expect.
 */
export const CHANNEL_MAP = {
  testRemoteConnection: invoke<(url: string, token: string) => Promise<RemoteConnectionTestResult>>(
    RPC_CHANNELS.remote.TEST_CONNECTION,
  ),

  getServerWorkspaces: invoke<() => Promise<WorkspaceInfo[]>>(RPC_CHANNELS.server.GET_WORKSPACES),
  createServerWorkspace: invoke<(name: string) => Promise<WorkspaceInfo>>(
    RPC_CHANNELS.server.CREATE_WORKSPACE,
  ),
  getServerHomeDir: invoke<() => Promise<string>>(RPC_CHANNELS.server.HOME_DIR),

  getSessions: invoke<() => Promise<Session[]>>(RPC_CHANNELS.sessions.GET),
  getSessionsForWorkspace: invoke<
    (workspaceId: string, options?: { refreshExternal?: boolean }) => Promise<Session[]>
  >(RPC_CHANNELS.sessions.GET_FOR_WORKSPACE),
  createSession: invoke<(workspaceId: string, options?: CreateSessionOptions) => Promise<Session>>(
    RPC_CHANNELS.sessions.CREATE,
  ),
  deleteSession: invoke<(sessionId: string) => Promise<void>>(RPC_CHANNELS.sessions.DELETE),
  getSessionMessages: invoke<(sessionId: string, range?: MessageRange) => Promise<Session | null>>(
    RPC_CHANNELS.sessions.GET_MESSAGES,
  ),
  sendMessage: invoke<
    (
      sessionId: string,
      message: string,
      attachments?: FileAttachment[],
      storedAttachments?: StoredAttachment[],
      options?: SendMessageOptions,
    ) => Promise<{ started: true }>
  >(RPC_CHANNELS.sessions.SEND_MESSAGE),
  cancelProcessing: invoke<(sessionId: string, silent?: boolean) => Promise<void>>(
    RPC_CHANNELS.sessions.CANCEL,
  ),
  killShell: invoke<(sessionId: string, shellId: string) => Promise<SuccessResult>>(
    RPC_CHANNELS.sessions.KILL_SHELL,
  ),
  respondToPermission: invoke<
    (
      sessionId: string,
      requestId: string,
      allowed: boolean,
      alwaysAllow: boolean,
      options?: PermissionResponseOptions,
    ) => Promise<boolean>
  >(RPC_CHANNELS.sessions.RESPOND_TO_PERMISSION),
  respondToCredential: invoke<
    (sessionId: string, requestId: string, response: CredentialResponse) => Promise<boolean>
  >(RPC_CHANNELS.sessions.RESPOND_TO_CREDENTIAL),
  sessionCommand: invoke<<Result = void>(sessionId: string, command: SessionCommand) => Promise<Result>>(
    RPC_CHANNELS.sessions.COMMAND,
  ),
  getPendingPlanExecution: invoke<(sessionId: string) => Promise<PendingPlanExecution | null>>(
    RPC_CHANNELS.sessions.GET_PENDING_PLAN_EXECUTION,
  ),
  getSessionPermissionModeState: invoke<(sessionId: string) => Promise<PermissionModeState | null>>(
    RPC_CHANNELS.sessions.GET_PERMISSION_MODE_STATE,
  ),
  getSessionFiles: invoke<(sessionId: string) => Promise<SessionFile[]>>(RPC_CHANNELS.sessions.GET_FILES),
  watchSessionFiles: invoke<(sessionId: string) => Promise<void>>(RPC_CHANNELS.sessions.WATCH_FILES),
  unwatchSessionFiles: invoke<() => Promise<void>>(RPC_CHANNELS.sessions.UNWATCH_FILES),
  onSessionFilesChanged: listener<[sessionId: string]>(RPC_CHANNELS.sessions.FILES_CHANGED),
  searchSessionContent: invoke<
    (workspaceId: string, query: string, searchId?: string) => Promise<SessionSearchResult[]>
  >(RPC_CHANNELS.sessions.SEARCH_CONTENT),
  onSessionsChanged: listener<[workspaceId: string]>(RPC_CHANNELS.sessions.LIST_CHANGED),
  onSessionListRefreshStateChanged: listener<[workspaceId: string, isRefreshing: boolean]>(
    RPC_CHANNELS.sessions.LIST_REFRESH_STATE_CHANGED,
  ),

  onSessionEvent: listener<[event: SessionEvent]>(RPC_CHANNELS.sessions.EVENT),
  setSessionModel: invoke<
    (sessionId: string, workspaceId: string, model: string | null, connection?: string) => Promise<void>
  >(RPC_CHANNELS.sessions.SET_MODEL),

  getTaskOutput: invoke<(taskId: string) => Promise<string | null>>(RPC_CHANNELS.tasks.GET_OUTPUT),

  getWorkspaces: invoke<() => Promise<Workspace[]>>(RPC_CHANNELS.workspaces.GET),
  createWorkspace: invoke<
    (folder: string, name: string, remoteServer?: RemoteServerConfig) => Promise<Workspace>
  >(RPC_CHANNELS.workspaces.CREATE),
  createPermanentWorktree: invoke<(workspaceId: string, branch: string) => Promise<Workspace>>(
    RPC_CHANNELS.workspaces.CREATE_PERMANENT_WORKTREE,
  ),
  checkWorkspaceSlug: invoke<(slug: string) => Promise<{ exists: boolean; path: string }>>(
    RPC_CHANNELS.workspaces.CHECK_SLUG,
  ),
  updateWorkspaceRemoteServer: invoke<
    (workspaceId: string, server: RemoteServerConfig) => Promise<SuccessResult>
  >(RPC_CHANNELS.workspaces.UPDATE_REMOTE),

  getWindowWorkspace: invoke<() => Promise<string | null | undefined>>(RPC_CHANNELS.window.GET_WORKSPACE),
  openWorkspace: invoke<(workspaceId: string) => Promise<void>>(RPC_CHANNELS.window.OPEN_WORKSPACE),
  openSessionInNewWindow: invoke<(workspaceId: string, sessionId: string) => Promise<void>>(
    RPC_CHANNELS.window.OPEN_SESSION_IN_NEW_WINDOW,
  ),
  switchWorkspace: invoke<(workspaceId: string) => Promise<WorkspaceSwitchResult | null>>(
    RPC_CHANNELS.window.SWITCH_WORKSPACE,
  ),
  onCloseRequested: listener<[request: { source: string }]>(RPC_CHANNELS.window.CLOSE_REQUESTED),
  confirmCloseWindow: invoke<() => Promise<void>>(RPC_CHANNELS.window.CONFIRM_CLOSE),
  cancelCloseWindow: invoke<() => Promise<void>>(RPC_CHANNELS.window.CANCEL_CLOSE),
  setTrafficLightsVisible: invoke<(visible: boolean) => Promise<void>>(
    RPC_CHANNELS.window.SET_TRAFFIC_LIGHTS,
  ),
  beginWindowDrag: invoke<(screenX: number, screenY: number) => Promise<void>>(
    RPC_CHANNELS.window.BEGIN_DRAG,
  ),
  moveWindowDrag: invoke<(screenX: number, screenY: number) => Promise<void>>(RPC_CHANNELS.window.MOVE_DRAG),
  endWindowDrag: invoke<() => Promise<void>>(RPC_CHANNELS.window.END_DRAG),
  onWindowFocusChange: listener<[isFocused: boolean]>(RPC_CHANNELS.window.FOCUS_STATE),
  getWindowFocusState: invoke<() => Promise<boolean>>(RPC_CHANNELS.window.GET_FOCUS_STATE),
  setPetWindowEnabled: invoke<(enabled: boolean) => Promise<void>>(RPC_CHANNELS.window.PET_SET_ENABLED),
  petWindowSetIgnoreMouse: invoke<(ignore: boolean) => Promise<void>>(
    RPC_CHANNELS.window.PET_SET_IGNORE_MOUSE,
  ),
  petFocusSession: invoke<(sessionId: string) => Promise<void>>(RPC_CHANNELS.window.PET_FOCUS_SESSION),

  readFile: invoke<(path: string) => Promise<string>>(RPC_CHANNELS.file.READ),
  readFileDataUrl: invoke<(path: string) => Promise<string>>(RPC_CHANNELS.file.READ_DATA_URL),
  readFilePreviewDataUrl: invoke<(path: string, maxSize?: number) => Promise<string>>(
    RPC_CHANNELS.file.READ_PREVIEW_DATA_URL,
  ),
  readFileBinary: invoke<(path: string) => Promise<Uint8Array>>(RPC_CHANNELS.file.READ_BINARY),
  openFileDialog: invoke<() => Promise<string[]>>(RPC_CHANNELS.file.OPEN_DIALOG),
  readFileAttachment: invoke<(path: string) => Promise<FileAttachment | null>>(
    RPC_CHANNELS.file.READ_ATTACHMENT,
  ),
  readUserAttachment: invoke<(path: string) => Promise<FileAttachment | null>>(
    RPC_CHANNELS.file.READ_USER_ATTACHMENT,
  ),
  storeAttachment: invoke<(sessionId: string, attachment: FileAttachment) => Promise<StoredAttachment>>(
    RPC_CHANNELS.file.STORE_ATTACHMENT,
  ),
  generateThumbnail: invoke<(base64: string, mimeType: string) => Promise<string | null>>(
    RPC_CHANNELS.file.GENERATE_THUMBNAIL,
  ),

  searchFiles: invoke<(folder: string, query: string) => Promise<FileSearchResult[]>>(RPC_CHANNELS.fs.SEARCH),
  listServerDirectory: invoke<(folder: string) => Promise<DirectoryListingResult>>(
    RPC_CHANNELS.fs.LIST_DIRECTORY,
  ),

  debugLog: invoke<(...values: unknown[]) => Promise<void>>(RPC_CHANNELS.debug.LOG),

  getSystemTheme: invoke<() => Promise<boolean>>(RPC_CHANNELS.theme.GET_SYSTEM_PREFERENCE),
  onSystemThemeChange: listener<[isDark: boolean]>(RPC_CHANNELS.theme.SYSTEM_CHANGED),
  getAppTheme: invoke<() => Promise<ThemeOverrides | null>>(RPC_CHANNELS.theme.GET_APP),
  loadPresetThemes: invoke<() => Promise<PresetTheme[]>>(RPC_CHANNELS.theme.GET_PRESETS),
  loadPresetTheme: invoke<(themeId: string) => Promise<PresetTheme | null>>(RPC_CHANNELS.theme.LOAD_PRESET),
  getColorTheme: invoke<() => Promise<string>>(RPC_CHANNELS.theme.GET_COLOR_THEME),
  broadcastThemePreferences: invoke<(preferences: ThemePreferences) => Promise<void>>(
    RPC_CHANNELS.theme.BROADCAST_PREFERENCES,
  ),
  onThemePreferencesChange: listener<[preferences: ThemePreferences]>(RPC_CHANNELS.theme.PREFERENCES_CHANGED),
  getWorkspaceColorTheme: invoke<(workspaceId: string) => Promise<string | null>>(
    RPC_CHANNELS.theme.GET_WORKSPACE_COLOR_THEME,
  ),
  setWorkspaceColorTheme: invoke<(workspaceId: string, themeId: string | null) => Promise<void>>(
    RPC_CHANNELS.theme.SET_WORKSPACE_COLOR_THEME,
  ),
  getAllWorkspaceThemes: invoke<() => Promise<Record<string, string | undefined>>>(
    RPC_CHANNELS.theme.GET_ALL_WORKSPACE_THEMES,
  ),
  broadcastWorkspaceThemeChange: invoke<(workspaceId: string, themeId: string | null) => Promise<void>>(
    RPC_CHANNELS.theme.BROADCAST_WORKSPACE_THEME,
  ),
  onWorkspaceThemeChange: listener<[change: { workspaceId: string; themeId: string | null }]>(
    RPC_CHANNELS.theme.WORKSPACE_THEME_CHANGED,
  ),

  getHomeDir: invoke<() => Promise<string>>(RPC_CHANNELS.system.HOME_DIR),
  isDebugMode: invoke<() => Promise<boolean>>(RPC_CHANNELS.system.IS_DEBUG_MODE),

  checkForUpdates: invoke<() => Promise<UpdateInfo>>(RPC_CHANNELS.update.CHECK),
  getUpdateInfo: invoke<() => Promise<UpdateInfo>>(RPC_CHANNELS.update.GET_INFO),
  installUpdate: invoke<() => Promise<void>>(RPC_CHANNELS.update.INSTALL),
  onUpdateAvailable: listener<[info: UpdateInfo]>(RPC_CHANNELS.update.AVAILABLE),
  onUpdateDownloadProgress: listener<[percent: number]>(RPC_CHANNELS.update.DOWNLOAD_PROGRESS),

  openUrl: invoke<(url: string) => Promise<void>>(RPC_CHANNELS.shell.OPEN_URL),
  openFile: invoke<(path: string) => Promise<void>>(RPC_CHANNELS.shell.OPEN_FILE),
  showInFolder: invoke<(path: string) => Promise<void>>(RPC_CHANNELS.shell.SHOW_IN_FOLDER),

  onMenuToggleFocusMode: listener<[]>(RPC_CHANNELS.menu.TOGGLE_FOCUS_MODE),
  onMenuToggleSidebar: listener<[]>(RPC_CHANNELS.menu.TOGGLE_SIDEBAR),
  menuQuit: invoke<() => Promise<void>>(RPC_CHANNELS.menu.QUIT),
  menuMinimize: invoke<() => Promise<void>>(RPC_CHANNELS.menu.MINIMIZE),
  menuMaximize: invoke<() => Promise<void>>(RPC_CHANNELS.menu.MAXIMIZE),
  menuZoomIn: invoke<() => Promise<void>>(RPC_CHANNELS.menu.ZOOM_IN),
  menuZoomOut: invoke<() => Promise<void>>(RPC_CHANNELS.menu.ZOOM_OUT),
  menuZoomReset: invoke<() => Promise<void>>(RPC_CHANNELS.menu.ZOOM_RESET),
  menuToggleDevTools: invoke<() => Promise<void>>(RPC_CHANNELS.menu.TOGGLE_DEV_TOOLS),
  menuUndo: invoke<() => Promise<void>>(RPC_CHANNELS.menu.UNDO),
  menuRedo: invoke<() => Promise<void>>(RPC_CHANNELS.menu.REDO),
  menuCut: invoke<() => Promise<void>>(RPC_CHANNELS.menu.CUT),
  menuCopy: invoke<() => Promise<void>>(RPC_CHANNELS.menu.COPY),
  menuPaste: invoke<() => Promise<void>>(RPC_CHANNELS.menu.PASTE),
  menuSelectAll: invoke<() => Promise<void>>(RPC_CHANNELS.menu.SELECT_ALL),

  onDeepLinkNavigate: listener<[target: DeepLinkTarget]>(RPC_CHANNELS.deeplink.NAVIGATE),

  showDeleteSessionConfirmation: invoke<(title: string) => Promise<boolean>>(
    RPC_CHANNELS.auth.SHOW_DELETE_SESSION_CONFIRMATION,
  ),
  logout: invoke<() => Promise<void>>(RPC_CHANNELS.auth.LOGOUT),

  getSetupNeeds: invoke<() => Promise<SetupNeeds>>(
    RPC_CHANNELS.onboarding.GET_AUTH_STATE,
    (result) => (result as { setupNeeds: unknown }).setupNeeds,
  ),
  deferSetup: invoke<() => Promise<SuccessResult>>(RPC_CHANNELS.onboarding.DEFER_SETUP),

  listLlmConnectionsWithStatus: invoke<() => Promise<LlmConnectionWithStatus[]>>(
    RPC_CHANNELS.llmConnections.LIST_WITH_STATUS,
  ),
  saveLlmConnection: invoke<(connection: LlmConnection) => Promise<SuccessResult>>(
    RPC_CHANNELS.llmConnections.SAVE,
  ),
  refreshLlmConnectionModels: invoke<(slug: string) => Promise<SuccessResult>>(
    RPC_CHANNELS.llmConnections.REFRESH_MODELS,
  ),

  getModelProviders:
    invoke<() => Promise<{ openai: { id: string; name?: string; baseUrl?: string }[] }>>(
      'llm:get-model-providers',
    ),
  removeModelProvider: invoke<(modelId: string) => Promise<SuccessResult>>('llm:remove-model-provider'),

  setupLlmConnection: invoke<(setup: { slug: string }) => Promise<SuccessResult>>(
    RPC_CHANNELS.settings.SETUP_LLM_CONNECTION,
  ),
  testLlmConnectionSetup: invoke<
    (setup: { provider: string; apiKey: string; model?: string }) => Promise<SuccessResult>
  >(RPC_CHANNELS.settings.TEST_LLM_CONNECTION_SETUP),
  listOrvanProviders: invoke<() => Promise<OrvanProviderCatalog>>(RPC_CHANNELS.settings.LIST_ORVAN_PROVIDERS),
  connectOrvanProvider: invoke<(provider: OrvanProviderConnectParams) => Promise<OrvanProviderConnectResult>>(
    RPC_CHANNELS.settings.CONNECT_ORVAN_PROVIDER,
  ),
  testOrvanProviderEndpoint: invoke<
    (endpoint: {
      baseUrl: string
      apiKey: string
    }) => Promise<{ success: true; modelIds: string[] } | { success: false; error: string }>
  >(RPC_CHANNELS.settings.TEST_ORVAN_PROVIDER_ENDPOINT),
  getOrvanCoreSettings: invoke<() => Promise<OrvanCoreSettingsSnapshot>>(
    RPC_CHANNELS.settings.GET_ORVAN_CORE_SETTINGS,
  ),
  setOrvanCoreSetting: invoke<
    (scope: OrvanSettingsScope, key: string, value: unknown) => Promise<OrvanCoreSettingsSnapshot>
  >(RPC_CHANNELS.settings.SET_ORVAN_CORE_SETTING),
  setOrvanMcpServer: invoke<
    (scope: OrvanSettingsScope, name: string, server: OrvanMcpServerConfig) => Promise<unknown>
  >(RPC_CHANNELS.settings.SET_ORVAN_MCP_SERVER),
  removeOrvanMcpServer: invoke<(scope: OrvanSettingsScope, name: string) => Promise<unknown>>(
    RPC_CHANNELS.settings.REMOVE_ORVAN_MCP_SERVER,
  ),
  setOrvanHook: invoke<
    (
      scope: OrvanSettingsScope,
      event: string,
      index: number | undefined,
      hook: OrvanHookDefinition,
    ) => Promise<unknown>
  >(RPC_CHANNELS.settings.SET_ORVAN_HOOK),
  removeOrvanHook: invoke<(scope: OrvanSettingsScope, event: string, index: number) => Promise<unknown>>(
    RPC_CHANNELS.settings.REMOVE_ORVAN_HOOK,
  ),
  setOrvanExtensionSetting: invoke<
    (extensionId: string, settingKey: string, scope: OrvanSettingsScope, value: unknown) => Promise<unknown>
  >(RPC_CHANNELS.settings.SET_ORVAN_EXTENSION_SETTING),
  getOrvanPermissionSettings: invoke<() => Promise<OrvanPermissionSettings>>(
    RPC_CHANNELS.settings.GET_ORVAN_PERMISSION_SETTINGS,
  ),
  setOrvanPermissionRules: invoke<
    (
      scope: OrvanSettingsScope,
      ruleType: OrvanPermissionRuleType,
      rules: string[],
    ) => Promise<OrvanPermissionSettings>
  >(RPC_CHANNELS.settings.SET_ORVAN_PERMISSION_RULES),
  getGlobalPermissionMode: invoke<() => Promise<PermissionMode>>(
    RPC_CHANNELS.settings.GET_GLOBAL_PERMISSION_MODE,
  ),
  setGlobalPermissionMode: invoke<(mode: PermissionMode) => Promise<SuccessResult>>(
    RPC_CHANNELS.settings.SET_GLOBAL_PERMISSION_MODE,
  ),
  getNetworkProxySettings: invoke<() => Promise<NetworkProxySettings>>(
    RPC_CHANNELS.settings.GET_NETWORK_PROXY,
  ),
  setNetworkProxySettings: invoke<(settings: NetworkProxySettings) => Promise<void>>(
    RPC_CHANNELS.settings.SET_NETWORK_PROXY,
  ),
  getServerConfig: invoke<() => Promise<ServerConfig>>(RPC_CHANNELS.settings.GET_SERVER_CONFIG),
  setServerConfig: invoke<(config: ServerConfig) => Promise<void>>(RPC_CHANNELS.settings.SET_SERVER_CONFIG),
  getServerStatus: invoke<() => Promise<ServerStatus>>(RPC_CHANNELS.settings.GET_SERVER_STATUS),

  openFolderDialog: invoke<() => Promise<string | null>>(RPC_CHANNELS.dialog.OPEN_FOLDER),

  readPreferences: invoke<() => Promise<{ content: string; exists: boolean; path: string }>>(
    RPC_CHANNELS.preferences.READ,
  ),
  writePreferences: invoke<(content: string) => Promise<SuccessResult>>(RPC_CHANNELS.preferences.WRITE),

  setDraft: invoke<(sessionId: string, draft: SessionDraft) => Promise<void>>(RPC_CHANNELS.drafts.SET),
  getAllDrafts: invoke<() => Promise<Record<string, SessionDraft>>>(RPC_CHANNELS.drafts.GET_ALL),

  getSources: invoke<(workspaceId: string) => Promise<LoadedSource[]>>(RPC_CHANNELS.sources.GET),
  deleteSource: invoke<(workspaceId: string, slug: string) => Promise<void>>(RPC_CHANNELS.sources.DELETE),
  onSourcesChanged: listener<[workspaceId: string, sources: LoadedSource[]]>(RPC_CHANNELS.sources.CHANGED),
  getSourcePermissionsConfig: invoke(RPC_CHANNELS.sources.GET_PERMISSIONS),
  getMcpTools: invoke<
    (
      workspaceId: string,
      slug: string,
    ) => Promise<
      | { success: true; tools: { name: string; description?: string; allowed: boolean }[] }
      | { success: false; error: string }
    >
  >(RPC_CHANNELS.sources.GET_MCP_TOOLS),

  getTavrelDataSources: invoke<() => Promise<TavrelDataSourceRecord[]>>(RPC_CHANNELS.tavrelDataSources.GET),
  listTavrelDataSources: invoke<() => Promise<TavrelDataSourceRecord[]>>(RPC_CHANNELS.tavrelDataSources.LIST),
  createTavrelDataSource: invoke<(config: TavrelDataSourceConfig) => Promise<TavrelDataSourceRecord>>(
    RPC_CHANNELS.tavrelDataSources.CREATE,
  ),
  updateTavrelDataSource: invoke<
    (id: string, changes: Partial<TavrelDataSourceConfig>) => Promise<TavrelDataSourceRecord | null>
  >(RPC_CHANNELS.tavrelDataSources.UPDATE),
  deleteTavrelDataSource: invoke<(id: string) => Promise<void>>(RPC_CHANNELS.tavrelDataSources.DELETE),
  testTavrelDataSource: invoke<(config: TavrelDataSourceConfig) => Promise<TavrelConnectionTestResult>>(
    RPC_CHANNELS.tavrelDataSources.TEST,
  ),
  bindTavrelDataSource: invoke<(workspaceId: string, dataSourceId: string) => Promise<SuccessResult>>(
    RPC_CHANNELS.tavrelDataSources.BIND,
  ),
  unbindTavrelDataSource: invoke<(workspaceId: string) => Promise<SuccessResult>>(
    RPC_CHANNELS.tavrelDataSources.UNBIND,
  ),
  getBoundTavrelDataSource: invoke<(workspaceId: string) => Promise<TavrelDataSourceRecord | null>>(
    RPC_CHANNELS.tavrelDataSources.GET_BOUND,
  ),
  setSessionDataSource: invoke<
    (workspaceId: string, sessionId: string, dataSourceId: string) => Promise<SuccessResult>
  >(RPC_CHANNELS.tavrelDataSources.SET_SESSION_DATA_SOURCE),
  getSessionDataSource: invoke<(sessionId: string) => Promise<string | null>>(
    RPC_CHANNELS.tavrelDataSources.GET_SESSION_DATA_SOURCE,
  ),
  executeTavrelSql: invoke<
    (workspaceId: string, sql: string, database?: string) => Promise<TavrelToolResult>
  >(RPC_CHANNELS.tavrelDataSources.EXECUTE_SQL),
  executeTavrelSqlByDataSource: invoke<
    (dataSourceId: string, sql: string, database?: string) => Promise<TavrelToolResult>
  >(RPC_CHANNELS.tavrelDataSources.EXECUTE_SQL_BY_DATASOURCE),
  getTavrelDataSourceWithPassword: invoke(RPC_CHANNELS.tavrelDataSources.GET_WITH_PASSWORD),
  getCloudCredentials: invoke<() => Promise<CloudAccessKey | null>>(
    RPC_CHANNELS.tavrelDataSources.GET_CLOUD_CREDENTIALS,
  ),
  setCloudCredentials: invoke<
    (accessKeyId: string, accessKeySecret: string, regionId: string) => Promise<SuccessResult>
  >(RPC_CHANNELS.tavrelDataSources.SET_CLOUD_CREDENTIALS),
  deleteCloudCredentials: invoke<() => Promise<SuccessResult>>(
    RPC_CHANNELS.tavrelDataSources.DELETE_CLOUD_CREDENTIALS,
  ),
  callTavrelCloudTool: invoke<(tool: string, args: Record<string, unknown>) => Promise<TavrelToolResult>>(
    RPC_CHANNELS.tavrelDataSources.CALL_CLOUD_TOOL,
  ),
  callTavrelKbTool: invoke(RPC_CHANNELS.tavrelKb.CALL_TOOL),
  setTavrelKbSessionCitations: invoke(RPC_CHANNELS.tavrelKb.SET_SESSION_CITATIONS),
  getTavrelKbSessionCitations: invoke(RPC_CHANNELS.tavrelKb.GET_SESSION_CITATIONS),

  getOntologyStats: invoke(RPC_CHANNELS.ontology.GET_STATS),
  getOntologyGraph: invoke(RPC_CHANNELS.ontology.GET_GRAPH),
  initOntology: invoke(RPC_CHANNELS.ontology.INIT),
  syncOntologyYaml: invoke(RPC_CHANNELS.ontology.SYNC_YAML),
  listOntologyDbTables: invoke(RPC_CHANNELS.ontology.LIST_DB_TABLES),
  runOntologyWorkflow: invoke(RPC_CHANNELS.ontology.RUN_WORKFLOW),
  onOntologyBuildProgress: listener(RPC_CHANNELS.ontology.BUILD_PROGRESS),
  onOntologyInitProgress: listener(RPC_CHANNELS.ontology.INIT_PROGRESS),
  onOntologyWorkflowProgress: listener(RPC_CHANNELS.ontology.WORKFLOW_PROGRESS),
  checkOntologyCompleteness: invoke(RPC_CHANNELS.ontology.CHECK_COMPLETENESS),

  readWorkspaceImage: invoke<(workspaceId: string, path: string) => Promise<string | null>>(
    RPC_CHANNELS.workspace.READ_IMAGE,
  ),
  writeWorkspaceImage: invoke<
    (workspaceId: string, path: string, base64: string, mediaType: string) => Promise<void>
  >(RPC_CHANNELS.workspace.WRITE_IMAGE),
  getWorkspaceSettings: invoke<(workspaceId: string) => Promise<WorkspaceSettings | null>>(
    RPC_CHANNELS.workspace.SETTINGS_GET,
  ),
  updateWorkspaceSetting: invoke<
    <Key extends keyof WorkspaceSettings>(
      workspaceId: string,
      key: Key,
      value: WorkspaceSettings[Key],
    ) => Promise<void>
  >(RPC_CHANNELS.workspace.SETTINGS_UPDATE),

  getSkills: invoke<
    (workspaceId: string, folder?: string, engineSessionId?: string) => Promise<LoadedSkill[]>
  >(RPC_CHANNELS.skills.GET),
  deleteSkill: invoke<
    (workspaceId: string, slug: string, folder?: string, engineSessionId?: string) => Promise<void>
  >(RPC_CHANNELS.skills.DELETE),
  setSkillEnabled: invoke<
    (
      workspaceId: string,
      slug: string,
      enabled: boolean,
      folder: string | undefined,
      engineSessionId: string | undefined,
      scope: 'project' | 'global',
    ) => Promise<void>
  >(RPC_CHANNELS.skills.SET_ENABLED),
  listSkillMarketplace: invoke(RPC_CHANNELS.skills.MARKETPLACE_LIST),
  installSkillFromMarketplace: invoke(RPC_CHANNELS.skills.MARKETPLACE_INSTALL),
  onSkillsChanged: listener<[workspaceId: string, skills: LoadedSkill[]]>(RPC_CHANNELS.skills.CHANGED),

  listStatuses: invoke<(workspaceId: string) => Promise<StatusConfig[]>>(RPC_CHANNELS.statuses.LIST),
  reorderStatuses: invoke<(workspaceId: string, orderedIds: string[]) => Promise<void>>(
    RPC_CHANNELS.statuses.REORDER,
  ),
  onStatusesChanged: listener<[workspaceId: string]>(RPC_CHANNELS.statuses.CHANGED),

  listLabels: invoke<(workspaceId: string) => Promise<LabelConfig[]>>(RPC_CHANNELS.labels.LIST),
  deleteLabel: invoke<(workspaceId: string, labelId: string) => Promise<{ stripped: number }>>(
    RPC_CHANNELS.labels.DELETE,
  ),
  onLabelsChanged: listener<[workspaceId: string]>(RPC_CHANNELS.labels.CHANGED),

  listViews: invoke<(workspaceId: string) => Promise<ViewConfig[]>>(RPC_CHANNELS.views.LIST),
  saveViews: invoke<(workspaceId: string, views: ViewConfig[]) => Promise<void>>(RPC_CHANNELS.views.SAVE),

  getToolIconMappings: invoke(RPC_CHANNELS.toolIcons.GET_MAPPINGS),

  getLogoUrl: invoke<(serviceUrl: string, provider?: string) => Promise<string | null>>(
    RPC_CHANNELS.logo.GET_URL,
  ),

  showNotification: invoke<
    (title: string, body: string, workspaceId: string, sessionId: string) => Promise<void>
  >(RPC_CHANNELS.notification.SHOW),
  onNotificationNavigate: listener<[target: { workspaceId: string; sessionId: string }]>(
    RPC_CHANNELS.notification.NAVIGATE,
  ),
  getNotificationsEnabled: invoke<() => Promise<boolean>>(RPC_CHANNELS.notification.GET_ENABLED),
  setNotificationsEnabled: invoke<(enabled: boolean) => Promise<void>>(RPC_CHANNELS.notification.SET_ENABLED),

  getAutoCapitalisation: invoke<() => Promise<boolean>>(RPC_CHANNELS.input.GET_AUTO_CAPITALISATION),
  setAutoCapitalisation: invoke<(enabled: boolean) => Promise<void>>(
    RPC_CHANNELS.input.SET_AUTO_CAPITALISATION,
  ),
  getSendMessageKey: invoke<() => Promise<SendMessageKey>>(RPC_CHANNELS.input.GET_SEND_MESSAGE_KEY),
  setSendMessageKey: invoke<(key: SendMessageKey) => Promise<void>>(RPC_CHANNELS.input.SET_SEND_MESSAGE_KEY),
  getSpellCheck: invoke<() => Promise<boolean>>(RPC_CHANNELS.input.GET_SPELL_CHECK),
  setSpellCheck: invoke<(enabled: boolean) => Promise<void>>(RPC_CHANNELS.input.SET_SPELL_CHECK),

  getKeepAwakeWhileRunning: invoke<() => Promise<boolean>>(RPC_CHANNELS.power.GET_KEEP_AWAKE),
  setKeepAwakeWhileRunning: invoke<(enabled: boolean) => Promise<void>>(RPC_CHANNELS.power.SET_KEEP_AWAKE),

  getRichToolDescriptions: invoke<() => Promise<boolean>>(RPC_CHANNELS.appearance.GET_RICH_TOOL_DESCRIPTIONS),
  setRichToolDescriptions: invoke<(enabled: boolean) => Promise<void>>(
    RPC_CHANNELS.appearance.SET_RICH_TOOL_DESCRIPTIONS,
  ),
  getSelectedPetId: invoke<() => Promise<string | undefined>>(RPC_CHANNELS.appearance.GET_SELECTED_PET_ID),
  setSelectedPetId: invoke<(petId: string) => Promise<void>>(RPC_CHANNELS.appearance.SET_SELECTED_PET_ID),
  getPetEnabled: invoke<() => Promise<boolean>>(RPC_CHANNELS.appearance.GET_PET_ENABLED),
  setPetEnabled: invoke<(enabled: boolean) => Promise<void>>(RPC_CHANNELS.appearance.SET_PET_ENABLED),
  onPetEnabledChanged: listener<[enabled: boolean]>(RPC_CHANNELS.appearance.PET_ENABLED_CHANGED),
  getPetSize: invoke<() => Promise<number>>(RPC_CHANNELS.appearance.GET_PET_SIZE),
  setPetSize: invoke<(size: number) => Promise<void>>(RPC_CHANNELS.appearance.SET_PET_SIZE),
  loadCustomPets: invoke(RPC_CHANNELS.appearance.LOAD_CUSTOM_PETS),
  openPetsFolder: invoke<() => Promise<string>>(RPC_CHANNELS.appearance.OPEN_PETS_FOLDER),

  getBrowserToolEnabled: invoke<() => Promise<boolean>>(RPC_CHANNELS.tools.GET_BROWSER_TOOL_ENABLED),
  setBrowserToolEnabled: invoke<(enabled: boolean) => Promise<void>>(
    RPC_CHANNELS.tools.SET_BROWSER_TOOL_ENABLED,
  ),

  getOrvanMemorySettings: invoke<(workspaceId?: string) => Promise<OrvanMemorySettings>>(
    RPC_CHANNELS.memory.GET_SETTINGS,
  ),
  setOrvanMemorySettings: invoke<
    (changes: Partial<OrvanMemorySettings>, workspaceId?: string) => Promise<OrvanMemorySettings>
  >(RPC_CHANNELS.memory.SET_SETTINGS),
  getOrvanMemoryPaths: invoke<(workspaceId?: string) => Promise<OrvanMemoryPaths>>(
    RPC_CHANNELS.memory.GET_PATHS,
  ),
  openOrvanMemoryPath: invoke<(target: OrvanMemoryPathTarget, workspaceId?: string) => Promise<void>>(
    RPC_CHANNELS.memory.OPEN_PATH,
  ),

  refreshBadge: invoke<() => Promise<void>>(RPC_CHANNELS.badge.REFRESH),
  setDockIconWithBadge: invoke<(dataUrl: string) => Promise<void>>(RPC_CHANNELS.badge.SET_ICON),
  onBadgeDraw: listener<[badge: { count: number; iconDataUrl: string }]>(RPC_CHANNELS.badge.DRAW),
  onBadgeDrawWindows: listener<[badge: { count: number }]>(RPC_CHANNELS.badge.DRAW_WINDOWS),

  getGitBranch: invoke<(folder: string) => Promise<string | null>>(RPC_CHANNELS.git.GET_BRANCH),
  checkGitBash: invoke<() => Promise<GitBashStatus>>(RPC_CHANNELS.gitbash.CHECK),
  browseForGitBash: invoke<() => Promise<string | null>>(RPC_CHANNELS.gitbash.BROWSE),
  setGitBashPath: invoke<(path: string) => Promise<SuccessResult>>(RPC_CHANNELS.gitbash.SET_PATH),

  'browserPane.create': invoke(RPC_CHANNELS.browserPane.CREATE),
  'browserPane.destroy': invoke(RPC_CHANNELS.browserPane.DESTROY),
  'browserPane.list': invoke(RPC_CHANNELS.browserPane.LIST),
  'browserPane.navigate': invoke(RPC_CHANNELS.browserPane.NAVIGATE),
  'browserPane.focus': invoke(RPC_CHANNELS.browserPane.FOCUS),
  'browserPane.hide': invoke(RPC_CHANNELS.browserPane.HIDE),
  'browserPane.dock': invoke(RPC_CHANNELS.browserPane.DOCK),
  'browserPane.toggleDockExpanded': invoke(RPC_CHANNELS.browserPane.TOGGLE_DOCK_EXPANDED),
  'browserPane.emptyStateLaunch': invoke(RPC_CHANNELS.browserPane.LAUNCH),
  'browserPane.onStateChanged': listener(RPC_CHANNELS.browserPane.STATE_CHANGED),
  'browserPane.onRemoved': listener(RPC_CHANNELS.browserPane.REMOVED),
  'browserPane.onInteracted': listener(RPC_CHANNELS.browserPane.INTERACTED),

  getAutomations: invoke(RPC_CHANNELS.automations.GET),
  testAutomation: invoke(RPC_CHANNELS.automations.TEST),
  setAutomationEnabled: invoke<
    (workspaceId: string, event: string, index: number, enabled: boolean) => Promise<void>
  >(RPC_CHANNELS.automations.SET_ENABLED),
  duplicateAutomation: invoke<(workspaceId: string, event: string, index: number) => Promise<void>>(
    RPC_CHANNELS.automations.DUPLICATE,
  ),
  deleteAutomation: invoke<(workspaceId: string, event: string, index: number) => Promise<void>>(
    RPC_CHANNELS.automations.DELETE,
  ),
  getAutomationHistory: invoke(RPC_CHANNELS.automations.GET_HISTORY),
  getAutomationLastExecuted: invoke<(workspaceId: string) => Promise<Record<string, number>>>(
    RPC_CHANNELS.automations.GET_LAST_EXECUTED,
  ),
  replayAutomation: invoke(RPC_CHANNELS.automations.REPLAY),
  onAutomationsChanged: listener<[workspaceId: string]>(RPC_CHANNELS.automations.CHANGED),

  exportResources: invoke(RPC_CHANNELS.resources.EXPORT),
  importResources: invoke(RPC_CHANNELS.resources.IMPORT),

  getMessagingConfig: invoke(RPC_CHANNELS.messaging.GET_CONFIG),
  updateMessagingConfig: invoke(RPC_CHANNELS.messaging.UPDATE_CONFIG),
  testTelegramToken: invoke(RPC_CHANNELS.messaging.TEST_TELEGRAM),
  saveTelegramToken: invoke(RPC_CHANNELS.messaging.SAVE_TELEGRAM),
  disconnectMessagingPlatform: invoke(RPC_CHANNELS.messaging.DISCONNECT),
  forgetMessagingPlatform: invoke(RPC_CHANNELS.messaging.FORGET),
  getMessagingBindings: invoke<() => Promise<MessagingBinding[]>>(RPC_CHANNELS.messaging.GET_BINDINGS),
  generateMessagingPairingCode: invoke(RPC_CHANNELS.messaging.GENERATE_CODE),
  unbindMessagingSession: invoke(RPC_CHANNELS.messaging.UNBIND),
  unbindMessagingBinding: invoke(RPC_CHANNELS.messaging.UNBIND_BINDING),
  onMessagingBindingChanged: listener<[workspaceId: string]>(RPC_CHANNELS.messaging.BINDING_CHANGED),
  onMessagingPlatformStatus: listener<
    [workspaceId: string, platform: MessagingPlatform, status: MessagingPlatformRuntimeInfo]
  >(RPC_CHANNELS.messaging.PLATFORM_STATUS),
  startWhatsAppConnect: invoke(RPC_CHANNELS.messaging.WA_START_CONNECT),
  submitWhatsAppPhone: invoke(RPC_CHANNELS.messaging.WA_SUBMIT_PHONE),
  onWhatsAppEvent: listener<[notice: { workspaceId: string; event: WhatsAppUiEvent }]>(
    RPC_CHANNELS.messaging.WA_UI_EVENT,
  ),

  onReconnected: listener<[isStale: boolean]>(RECONNECTED_CHANNEL),
} satisfies ChannelMap

function invoke(channel: string): InvokeEntry<UntypedMethod>
function invoke<Method>(channel: string, transform?: InvokeEntry['transform']): InvokeEntry<Method>
function invoke(channel: string, transform?: InvokeEntry['transform']): InvokeEntry {
  return transform ? { type: 'invoke', channel, transform } : { type: 'invoke', channel }
}

function listener(channel: string): ListenerEntry<never[]>
function listener<Args extends unknown[]>(channel: string): ListenerEntry<Args>
function listener(channel: string): ListenerEntry {
  return { type: 'listener', channel }
}
