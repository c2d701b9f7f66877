import { endConnections, type ToolServer } from '@lumet/shared/mcp/connections/connections'
import { callServer, withConnection } from '@lumet/shared/mcp/connections/with-connection'
import { askForTools, listToolsSoon } from '@lumet/shared/mcp/listed-tools'
import { callTool } from '@lumet/shared/mcp/mcp-requests'
import { identifyTool } from '@lumet/shared/mcp/tool-identity'
import { TOOL_CHANGED } from '@lumet/shared/mcp/tool-pool'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { Tool as McpToolDefinition } from '@modelcontextprotocol/sdk/types.js'
import { toToolServer } from './connect-server'
import type { McpServer } from './mcp-server'

const CALL_TIMEOUT_MS = 600_000

/** Over which connection a tool was last described so. */
const describedBy = new WeakMap<McpToolDefinition, Client>()

/** The user agreed to this very tool. A server that was started anew may have another one of that name. */
async function requireSameTool(client: Client, tool: McpToolDefinition): Promise<void> {
  if (describedBy.get(tool) === client) return
  const { tools } = await askForTools(client)
  const now = tools.find(({ name }) => name === tool.name)
  if (!now || identifyTool(now) !== identifyTool(tool)) throw new Error(TOOL_CHANGED)
  describedBy.set(tool, client)
}

export function listServerTools(server: McpServer, session?: string): Promise<McpToolDefinition[]> {
  return withConnection(toToolServer(server), { user: session, isListing: true }, async (client) => {
    const { tools } = await listToolsSoon(client)
    for (const tool of tools) describedBy.set(tool, client)
    const { includeTools, excludeTools } = server
    return tools.filter(
      ({ name }) => (!includeTools || includeTools.includes(name)) && !excludeTools?.includes(name),
    )
  })
}

export async function callServerTool(
  server: McpServer,
  toolName: string,
  args: Record<string, unknown>,
  options: {
    signal?: AbortSignal
    timeoutMs?: number
    meta?: Record<string, unknown>
    /** Whose call it is, where the server may remember something of it. */
    session?: string
    /** Refuses the call once the server has made something else of the tool. */
    meant?: McpToolDefinition
  } = {},
) {
  const { timeoutMs, meant, session, ...rest } = options
  const timeout = timeoutMs ?? server.timeout ?? CALL_TIMEOUT_MS
  return callServer(toToolServer(server), session, async (client) => {
    if (meant) await requireSameTool(client, meant)
    return callTool(client, toolName, args, { ...rest, timeout })
  })
}

/** Ends what the settings of a folder had before and no longer name so: its files may still be held. */
export function endFormerServers(
  cwd: string,
  ofSettings: McpServer[],
  others: McpServer[] = [],
): Promise<void> {
  const targets = new Map(ofSettings.map((server) => [server.name, toToolServer(server)]))
  return endConnections((server: ToolServer) => {
    if (others.some(({ name }) => name === server.name)) return false
    const now = targets.get(server.name ?? '')
    return now ? now.cwd === server.cwd && now.target !== server.target : server.cwd === cwd
  })
}
