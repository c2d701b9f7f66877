import { waitAtMost } from '@lumet/core/time-limit'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { listTools, type McpTool } from './mcp-requests'

export interface ListedTools {
  tools: McpTool[]
  listedAt: number
}

/** As servers have told them last. */
const lastListed = new WeakMap<Client, ListedTools>()

const PATIENCE_MS = 1000

export async function askForTools(client: Client): Promise<ListedTools> {
  const listed = { tools: await listTools(client), listedAt: Date.now() }
  lastListed.set(client, listed)
  return listed
}

/**
 * For a turn, which shall begin soon. Many servers answer nothing while they work on a call, also on one that was stopped:
 * such a server has the tools that it had before.
 */
export async function listToolsSoon(client: Client): Promise<ListedTools> {
  const known = lastListed.get(client)
  const answer = askForTools(client)
  return known ? ((await waitAtMost(answer, PATIENCE_MS)) ?? known) : answer
}
