import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { isLocalMcpEnabled } from '../config/workspaces/workspace-folder'
import { isReservedSourceSlug } from '../sources/source-slug'
import type { McpClientConfig, RenewHeaders } from './source-server'

/** How an MCP source is reached. */
export type SourceMcpServerConfig =
  | { type: 'stdio'; command: string; args?: string[]; env?: Record<string, string>; cwd?: string }
  | { type: 'http' | 'sse'; url: string; headers?: Record<string, string>; renewHeaders?: RenewHeaders }

/** The server of a REST source, in this process. Two of equal `key` work alike. */
export interface ApiSourceServer {
  server: McpServer
  key: string
  /** To which its requests go. */
  baseUrl?: string
}

/** A source as the session wants it connected. Two of equal `key` need no new connection. */
export interface WantedSource {
  slug: string
  key: string
  config: McpClientConfig
}

export function toClientConfig(server: SourceMcpServerConfig): McpClientConfig {
  const { type, ...settings } = server
  return { transport: type, ...settings } as McpClientConfig
}

/** Without programs where the workspace runs none, and without what would pass as a server of the app. */
export function listWantedSources(
  workspaceRootPath: string,
  mcpServers: Record<string, SourceMcpServerConfig>,
  apiServers: Record<string, ApiSourceServer>,
): WantedSource[] {
  const mayRunPrograms = isLocalMcpEnabled(workspaceRootPath)
  const remote = Object.entries(mcpServers)
    .filter(([, { type }]) => type !== 'stdio' || mayRunPrograms)
    .map(([slug, server]) => ({ slug, key: JSON.stringify(server), config: toClientConfig(server) }))
  const local = Object.entries(apiServers).map(([slug, { server, key, baseUrl }]): WantedSource => ({
    slug,
    key,
    config: { transport: 'memory', server, baseUrl },
  }))
  return [...remote, ...local].filter(({ slug }) => !isReservedSourceSlug(slug))
}
