import type { PermissionMode } from '../dadud/permission-mode'
import type { ThinkingLevel } from '../dadud/thinking-level'
import type { Workspace } from './workspaces/workspace-types'

export interface LlmModel {
  id: string
  name?: string
  [key: string]: unknown
}

export interface LlmConnection {
  slug: string
  name: string
  providerType: 'orvan'
  authType: 'none'
  createdAt: number
  lastUsedAt?: number
  defaultModel?: string
  /** Known at run time only, never stored. */
  models?: LlmModel[]
  /** Never stored: the model that answers where none was chosen. */
  serverDefault?: string
}

/** A connection as pages list it. */
export interface LlmConnectionWithStatus extends LlmConnection {
  isAuthenticated: boolean
  isDefault: boolean
}

export interface NetworkProxySettings {
  enabled: boolean
  httpProxy?: string
  httpsProxy?: string
  noProxy?: string
}

export interface ServerConfig {
  enabled: boolean
  port: number
  tlsCertPath?: string
  tlsKeyPath?: string
  token?: string
}

export type SendMessageKey = 'enter' | 'cmd-enter'

/** The global `config.json`. Keys that this type does not name are carried through every write. */
export interface StoredConfig {
  workspaces: Workspace[]
  unusableWorkspaces?: unknown[]
  /**
   * The ids of removed workspaces by their folders, under which their data source and the like are still kept. `ownId` is
   * the one in the folder itself.
   */
  removedWorkspaces?: Record<string, { id: string; ownId?: string }>
  /** The ids of deleted data sources, by a hash of their names and addresses. */
  removedDataSources?: Record<string, string>
  activeWorkspaceId: string | null
  activeSessionId: string | null
  llmConnections?: LlmConnection[]
  defaultLlmConnection?: string
  defaultThinkingLevel?: ThinkingLevel
  browserToolEnabled?: boolean
  networkProxy?: NetworkProxySettings
  notificationsEnabled?: boolean
  keepAwakeWhileRunning?: boolean
  autoCapitalisation?: boolean
  sendMessageKey?: SendMessageKey
  spellCheck?: boolean
  richToolDescriptions?: boolean
  extendedPromptCache?: boolean
  enable1MContext?: boolean
  colorTheme?: string
  voiceEnabled?: boolean
  voiceModel?: string
  petEnabled?: boolean
  petSize?: number
  selectedPetId?: string
  /** The screen's place of the lower right corner, in which the pet sits. */
  petWindowBounds?: { x: number; y: number }
  setupDeferred?: boolean
  dismissedUpdateVersion?: string
  gitBashPath?: string
  serverConfig?: ServerConfig
}

export interface ConfigDefaults {
  version: string
  description: string
  defaults: {
    notificationsEnabled: boolean
    colorTheme: string
    autoCapitalisation: boolean
    sendMessageKey: SendMessageKey
    spellCheck: boolean
    keepAwakeWhileRunning: boolean
    richToolDescriptions: boolean
    extendedPromptCache: boolean
    browserToolEnabled: boolean
  }
  workspaceDefaults: {
    thinkingLevel: ThinkingLevel
    permissionMode: PermissionMode
    cyclablePermissionModes: PermissionMode[]
    localMcpServers: { enabled: boolean }
  }
}
