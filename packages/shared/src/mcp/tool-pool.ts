import type { ImageContent, Tool } from '@modelcontextprotocol/sdk/types.js'

/** A tool as the agent sees it, named `mcp__<slug>__<tool>`. */
export type PooledTool = Pick<Tool, 'name' | 'description' | 'inputSchema' | 'annotations' | '_meta'>

/** In a tool's `_meta`: tells whether its source still leads to the same server. */
export const SERVER_MARK = 'lumet/server'

export interface PoolToolResult {
  content: string
  /** Pictures for the model to look at. */
  images?: ImageContent[]
  isError: boolean
  /** The source of a failed call, where there is one. */
  sourceSlug?: string
}

/** Something that offers tools to one session's agent: its sources, or the app itself. */
export interface ToolPool {
  getProxyToolDefs(): PooledTool[]
  isProxyTool(name: string): boolean
  /** A failure is a result too. The signal comes when nobody waits for the result any more. */
  callTool(name: string, args: Record<string, unknown>, signal?: AbortSignal): Promise<PoolToolResult>
}
