import type * as z from 'zod'
import type { FolderSourceConfigSchema } from './source-config-schema'

export type SourceConnectionStatus = 'connected' | 'needs_auth' | 'failed' | 'untested'

/** How an API gives a new token for the current one, where there is no refresh token. */
export interface RenewEndpoint {
  /** Relative to the API's base address, or a whole address. */
  path: string
  method?: string
  headers?: Record<string, string>
  body?: unknown
  tokenField?: string
  expiresInField?: string
  fallbackTtlSecs?: number
}

type CheckedSourceConfig = z.infer<typeof FolderSourceConfigSchema>

/** The `config.json` of a source folder. Secrets are not in it: they lie in the credential store. */
export interface FolderSourceConfig extends CheckedSourceConfig {
  api?: CheckedSourceConfig['api'] & { renewEndpoint?: RenewEndpoint }
  /** An emoji or the URL of a picture. */
  icon?: string
  tagline?: string
  connectionStatus?: SourceConnectionStatus
  connectionError?: string
}

/** What a source's `guide.md` tells the agent, by its sections. */
export interface SourceGuide {
  raw: string
  scope?: string
  guidelines?: string
  context?: string
  apiNotes?: string
  cache?: unknown
}

export interface LoadedSource {
  config: FolderSourceConfig
  guide: SourceGuide | null
  /** Empty for a built-in source. */
  folderPath: string
  workspaceRootPath: string
  /** The name of the workspace's folder, not the id in its configuration. */
  workspaceId: string
  iconPath?: string
  isBuiltin?: boolean
}
