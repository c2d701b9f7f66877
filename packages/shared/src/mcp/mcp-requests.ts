import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import {
  CallToolResultSchema,
  ListToolsResultSchema,
  type CallToolResult,
  type Tool,
} from '@modelcontextprotocol/sdk/types.js'

// The client's own methods compile every output schema that a server sends, which takes seconds for thousands of tools
// and lets a server's schema keep this process busy.

export type McpTool = Tool
export type McpToolResult = CallToolResult

const LIST_TIMEOUT_MS = 60_000
const MAX_TOOLS = 20_000

/** Page after page, for a minute at most: a server may always name another one. */
export async function listTools(client: Client, { firstPageOnly = false } = {}): Promise<McpTool[]> {
  const signal = AbortSignal.timeout(LIST_TIMEOUT_MS)
  const tools: McpTool[] = []
  let cursor: string | undefined
  do {
    const page = await client.request(
      { method: 'tools/list', params: cursor === undefined ? {} : { cursor } },
      ListToolsResultSchema,
      { signal },
    )
    tools.push(...page.tools)
    cursor = page.nextCursor === cursor ? undefined : page.nextCursor
  } while (cursor && !firstPageOnly && tools.length < MAX_TOOLS)
  return tools
}

export function callTool(
  client: Client,
  name: string,
  args: Record<string, unknown>,
  timeout: number,
): Promise<McpToolResult> {
  const params = { name, arguments: args }
  return client.request({ method: 'tools/call', params }, CallToolResultSchema, { timeout })
}
