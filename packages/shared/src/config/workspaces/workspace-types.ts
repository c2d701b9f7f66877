import type { PermissionMode } from '../../dadud/permission-mode'
import type { ThinkingLevel } from '../../dadud/thinking-level'

/** A workspace's binding to a server on another machine. */
export interface RemoteServerConfig {
  url: string
  token: string
  remoteWorkspaceId: string
}

/** One entry of the workspace registry in the global configuration. */
export interface Workspace {
  id: string
  name: string
  slug: string
  rootPath: string
  createdAt: number
  lastAccessedAt?: number
  iconUrl?: string
  kind?: string
  isProtected?: boolean
  pinned?: boolean
  remoteServer?: RemoteServerConfig
  /** The folder came with sources, permissions and automations of its own, which are off until the user agrees. */
  broughtContent?: 'unasked' | 'refused'
  /** On which the folder stood when it was last looked whether git had changed any of these. */
  seenCommit?: string
}

export interface WorkspaceDefaults {
  model?: string
  thinkingLevel?: ThinkingLevel
  permissionMode?: PermissionMode
  cyclablePermissionModes: PermissionMode[]
  enabledSourceSlugs: string[]
  workingDirectory?: string
  /** Those before it: what was forbidden there stays so in the workspace. */
  formerWorkingDirectories?: string[]
  defaultLlmConnection?: string
  colorTheme?: string
}

/** The `config.json` inside a workspace's own folder. */
export interface WorkspaceConfig {
  id: string
  name: string
  slug: string
  kind?: string
  isProtected?: boolean
  pinned?: boolean
  defaults: WorkspaceDefaults
  localMcpServers: { enabled: boolean }
  createdAt: number
  updatedAt: number
}
