import type { AgentMcpPool, SourceMcpServer } from '@lumet/shared/dadud/core/agent-types'
import type { ToolPool } from '@lumet/shared/mcp/tool-pool'
import type { TokenGetter } from '@lumet/shared/sources/rest/api-tool'
import type { LoadedSource } from '@lumet/shared/sources/source-types'

/** What a session keeps of its sources' MCP pool. */
export interface SessionMcpPool extends AgentMcpPool, ToolPool {
  /** Shortens tool results that are too long for the agent. */
  setSummarizeCallback?(summarize: (prompt: string) => Promise<string | undefined>): void
  /** Nothing for tools that the pool doesn't serve. */
  getSourceSlug(toolName: string): string | undefined
  /** As the source calls them: models may be given other names. */
  nameArguments?(toolName: string, args: Record<string, unknown>): Record<string, unknown>
}

/** The loopback server that shows the whole pool to the engine as one MCP server. */
export interface SessionPoolServer {
  url: string
  stop(): Promise<void>
  /** Why the agent may not make a call, in words for the model. */
  checkCall?: (name: string, args: Record<string, unknown>) => Promise<string | undefined>
}

/** Keeps the tokens of a session's sources fresh. */
export interface SessionTokenRefresh {
  /** For a tool that asks before each of its requests; fails with the reason. */
  createTokenGetter(source: LoadedSource): TokenGetter
  /** For a server that refused this token; nothing when the user has to sign in again. */
  renewRefusedToken(source: LoadedSource, refused: string, missingScope?: string): Promise<string | undefined>
  getSourcesNeedingRefresh(sources: LoadedSource[]): Promise<LoadedSource[]>
  /** Marks each source as signed in, or as in need of it. */
  refreshSources(
    sources: LoadedSource[],
  ): Promise<{ refreshed: LoadedSource[]; failed: { source: LoadedSource; reason: string }[] }>
  clearCooldown(slug: string): void
}

/** The servers through which an agent reaches its sources, by slug. */
export interface SourceServers {
  mcpServers: Record<string, SourceMcpServer>
  apiServers: Record<string, unknown>
  errors: { sourceSlug: string; error: string }[]
}

export interface BuildSourceServersOptions {
  sessionPath: string
  tokenRefresh?: SessionTokenRefresh
  summarize?: (prompt: string) => Promise<string | undefined>
}

/** Connects sources to agents. Without one, sessions run without sources. */
export interface SourceRuntime {
  createTokenRefresh(): SessionTokenRefresh
  /** Starts empty. */
  createPool(options: {
    workspaceRootPath: string
    sessionPath: string
    /** Told when a turn has been waiting for these sources for a moment. */
    onWaiting?: (slugs: string[]) => void
  }): SessionMcpPool
  /** Marks a source whose sign-in is missing and can't be refreshed as in need of one. */
  buildServersFromSources(sources: LoadedSource[], options: BuildSourceServersOptions): Promise<SourceServers>
  /** Stores a typed secret where the source's servers look for it, and marks the source as signed in. */
  saveCredential(source: LoadedSource, value: string): Promise<void>
}
