import type { AgentMcpPool } from '@lumet/shared/dadud/core/agent-types'

/** What a session keeps of its sources' MCP pool. */
export interface SessionMcpPool extends AgentMcpPool {
  getConnectedSlugs?(): string[]
}

/** The loopback server that shows the whole pool to the engine as one MCP server. */
export interface SessionPoolServer {
  url: string
  stop(): Promise<void>
}

/** Keeps the tokens of a session's sources fresh. */
export interface SessionTokenRefresh {
  reset?(): void
}
