/**
 * Describes the data that is passed around about an engine's settings: MCP servers, hooks,
 * extensions, permission rules, model providers and skills. A snapshot holds the user's scope, the
 * workspace's scope and a merged view side by side. Server and hook entries carry their own scope,
 * so one found in the merged lists can still be traced to the place that it came from. These are
 * types alone, so nothing here checks a value at run time.
 */
export type OrvanSettingsScope = 'user' | 'workspace'
/**
 * Servers and hooks can also come with an extension. The scope of a provider connection and the
 * effective scope of an extension's setting allow just the two above.
 */
export type OrvanEntryScope = OrvanSettingsScope | 'extension'

export interface OrvanMcpServerConfig {
  /**
   * Does not narrow the fields below: a stdio server without a command compiles, so code that
   * reads one has to check for itself.
   */
  transport: 'http' | 'stdio' | 'sse'
  command?: string
  args?: string[]
  cwd?: string
  env?: Record<string, string>
  httpUrl?: string
  url?: string
  headers?: Record<string, string>
  timeout?: number
  trust?: boolean
  description?: string
  includeTools?: string[]
  excludeTools?: string[]
  extensionName?: string
}

export interface OrvanMcpServerEntry {
  name: string
  scope: OrvanEntryScope
  server: OrvanMcpServerConfig
}

export interface OrvanHookCommand {
  type: 'command' | 'http'
  command?: string
  url?: string
  name?: string
  description?: string
  timeout?: number
  statusMessage?: string
  env?: Record<string, string>
  headers?: Record<string, string>
  allowedEnvVars?: string[]
  async?: boolean
  once?: boolean
}

export interface OrvanHookDefinition {
  matcher?: string
  sequential?: boolean
  /**
   * One matcher can lead to several commands. The index of a hook entry counts definitions, not
   * these.
   */
  hooks: OrvanHookCommand[]
}

export interface OrvanHookEntry {
  /**
   * Needed together with scope and index to find a definition again, as the same index can occur
   * once for each pair of scope and event.
   */
  event: string
  /** Position in the list of its scope and event. */
  index: number
  scope: OrvanEntryScope
  hook: OrvanHookDefinition
}

export interface OrvanExtensionSetting {
  name: string
  description: string
  /** The setting's key in writes. */
  envVar: string
  sensitive: boolean
  effectiveValue?: unknown
  effectiveScope?: OrvanSettingsScope
  /**
   * Two flags, because both scopes can hold a value at once, while effectiveScope has room for
   * one.
   */
  hasUserValue?: boolean
  hasWorkspaceValue?: boolean
}

export interface OrvanExtensionSettingsEntry {
  id: string
  name: string
  displayName?: string
  version?: string
  isActive?: boolean
  path?: string
  commands: unknown[]
  skills: unknown[]
  mcpServers: string[]
  settings: OrvanExtensionSetting[]
}

export interface OrvanCoreSettingsScopeState {
  path: string
  values: Record<string, unknown>
  mcpServers: OrvanMcpServerEntry[]
  hooks: OrvanHookEntry[]
}

/** The engine's settings as it reports them after every read and change. */
export interface OrvanCoreSettingsSnapshot {
  user: OrvanCoreSettingsScopeState
  workspace: OrvanCoreSettingsScopeState
  /**
   * Has no path, unlike the two scopes, and is the one part of a snapshot that lists extensions.
   */
  merged: {
    values: Record<string, unknown>
    mcpServers: OrvanMcpServerEntry[]
    hooks: OrvanHookEntry[]
    extensions: OrvanExtensionSettingsEntry[]
  }
  workspaceTrusted: boolean
}

export type OrvanPermissionRuleType = 'allow' | 'ask' | 'deny'
/**
 * A record over the union requires all three keys, so a type without rules has an empty list, not
 * a missing one.
 */
export type OrvanPermissionRules = Record<OrvanPermissionRuleType, string[]>

export interface OrvanPermissionSettings {
  user: { path: string; rules: OrvanPermissionRules }
  workspace: { path: string; rules: OrvanPermissionRules }
  merged: OrvanPermissionRules
  /** Those that name no tool, and so do nothing. */
  idle?: string[]
}

export interface OrvanProviderAdvancedConfig {
  enableThinking?: boolean
  contextWindowSize?: number
}

export interface OrvanProviderSummary {
  id: string
  label: string
  description?: string
  uiGroup?: string
  protocol?: string
  protocolOptions?: unknown[]
  /** Nothing: the user types it. One text: there is no other. */
  baseUrl?: string | { id: string; url: string; label: string }[]
  baseUrlPlaceholder?: string
  apiKeyPlaceholder?: string
  uiLabels?: { baseUrlStepTitle?: string }
  showAdvancedConfig?: boolean
  existingConfig?: {
    protocol?: string
    apiKey?: string
    modelIds?: string[]
    advancedConfig?: OrvanProviderAdvancedConfig
    [key: string]: unknown
  }
  /**
   * Lets further fields through as unknown. A misspelt field name therefore compiles too.
   */
  [key: string]: unknown
}

export interface OrvanProviderCatalog {
  providers: OrvanProviderSummary[]
}

export interface OrvanProviderConnectParams {
  providerId: string
  protocol?: string
  baseUrl?: string
  apiKey?: string
  modelIds?: string[]
  scope?: OrvanSettingsScope
  advancedConfig?: OrvanProviderAdvancedConfig
}

export interface OrvanProviderConnectResult {
  success: boolean
  /**
   * Optional even when success is false, so a caller needs a text of its own to fall back on.
   */
  error?: string
  providerId?: string
  providerLabel?: string
  authType?: string
  modelId?: string
}

export interface OrvanSkillInstallRequest {
  id?: string
  slug: string
  name?: string
  description?: string
  sourceUrl?: string
  /**
   * Plain text, unlike the scope of a provider connection, so the compiler accepts other words
   * than user and workspace.
   */
  scope?: string
}

export interface OrvanSkillDeleteRequest {
  slug: string
  scope?: string
}

export interface OrvanSkillEnableRequest {
  slug: string
  enabled: boolean
  scope?: string
}

export interface OrvanSkillInstallResult {
  id?: string
  slug: string
  installed: boolean
  installedPath?: string
  message?: string
}

export interface OrvanSkillDeleteResult {
  slug: string
  deleted: boolean
  message?: string
}

export interface OrvanSkillEnableResult {
  slug: string
  enabled: boolean
  installedPath?: string
  message?: string
}
