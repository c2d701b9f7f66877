// What pages learn of the app, of its servers and of the machines that these run on.
import type {
  RemoteServerConfig,
  Workspace,
  WorkspaceConfig,
  WorkspaceDefaults,
} from '../config/workspaces/workspace-types'

/** How most changes answer. */
export interface SuccessResult {
  success: boolean
  error?: string
}

/** What a window asks at its start: only with a full configuration does it show the main screen. */
export interface SetupNeeds {
  needsBillingConfig: boolean
  needsCredentials: boolean
  isFullyConfigured: boolean
}

/** A workspace as other machines see it: neither this machine's paths nor the token of yet another server. */
export type WorkspaceInfo = Omit<Workspace, 'rootPath' | 'createdAt' | 'remoteServer'>

/** A workspace's own settings; what it leaves open follows the app's. */
export type WorkspaceSettings = Partial<Pick<WorkspaceConfig, 'name' | 'kind' | 'isProtected'>> &
  Partial<Omit<WorkspaceDefaults, 'enabledSourceSlugs' | 'colorTheme'>> & {
    pinned: boolean
    localMcpEnabled: boolean
    enabledSourceSlugs: string[]
    /** On the server. A window on another machine knows the workspace by a folder of its own. */
    rootPath?: string
  }

export interface RemoteConnectionTestResult {
  ok: boolean
  error?: string
  serverVersion?: string
  /** The server has none yet. */
  needsWorkspace?: true
  remoteWorkspaces?: { id: string; name: string }[]
  /** These two only when there is no choice. */
  remoteWorkspaceId?: string
  remoteWorkspaceName?: string
}

/** How the app's own server can be reached from other machines. */
export interface ServerStatus {
  running: true
  host: string
  port: number
  tls: boolean
  /** Where other machines find the server. */
  url: string
  token: string
  needsRestart: boolean
  insecureWarning: boolean
  /** Why other machines can't connect, although the settings let them. */
  problem?: string
}

export interface UpdateInfo {
  available: boolean
  currentVersion: string
  /** Null until a feed has answered. */
  latestVersion: string | null
  downloadState: 'idle' | 'downloading' | 'ready' | 'installing' | 'error'
  downloadProgress: number
  error?: string
}

export interface GitBashStatus {
  found: boolean
  path: string | null
  /** The server's, as Node names it. */
  platform: string
}

/** How a server is doing, for whoever runs it. */
export interface ServerReport {
  serverId: string
  version: string
  /** In seconds. */
  uptime: number
  connectedClients: number
  workspaces: {
    id: string
    name: string
    slug: string
    activeSessions: number
    automationCount: number
    schedulerRunning: boolean
  }[]
  memory: { heapUsed: number; heapTotal: number; rss: number }
}

export interface HealthCheck {
  status: 'ok' | 'unhealthy'
  checks: { name: string; status: 'pass' | 'fail'; message: string }[]
}

/** Where a window goes on after a switch: without a remote server, on this one. */
export interface WorkspaceSwitchResult {
  workspaceId: string
  remoteServer?: RemoteServerConfig | null
}

export interface CustomPetEntry {
  id: string
  displayName: string
  description: string
  spritesheetDataUrl: string
}
