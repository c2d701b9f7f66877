import type { ImageContent, Tool } from '@modelcontextprotocol/sdk/types.js'

/** A tool as the agent sees it, named `mcp__<slug>__<tool>`. */
export type PooledTool = Pick<Tool, 'name' | 'description' | 'inputSchema' | 'annotations' | '_meta'>

/** In a tool's `_meta`: tells whether it is still the same tool of the same server. */
export const SERVER_MARK = 'lumet/server'

/** In the `_meta` of an API's one tool: the address below which its paths are meant. */
export const API_ADDRESS = 'lumet/api-address'

/** What the agent reads in place of a result when the mark tells that it is not. */
export const TOOL_CHANGED =
  'Nothing was done: during this turn, the source of this tool was led to another server, or its server has made another tool of it. It can be called in the next turn.'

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
