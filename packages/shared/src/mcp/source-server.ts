import { errorText } from '@lumet/core/error-text'
import { extractWWWAuthenticateParams } from '@modelcontextprotocol/sdk/client/auth.js'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import type { FetchLike, Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js'
import { createSanitizedEnv } from './blocked-env'
import { createBoundedFetch } from './bounded-fetch'
import type { ToolServer } from './connections/connections'
import { greetServer } from './connections/greet-server'
import { httpStatusOf, listTools, MissingScopeError } from './mcp-requests'
import { createSseTransport } from './sse-transport'
import { createStdioTransport } from './stdio-transport'

type Headers = Record<string, string>

/** The server of a source: a program that is started, an address, or a server in this process. */
export type McpClientConfig =
  | { transport: 'stdio'; command: string; args?: string[]; env?: Record<string, string>; cwd?: string }
  | { transport: 'http' | 'sse'; url: string; headers?: Headers; renewHeaders?: RenewHeaders }
  | { transport: 'memory'; server: McpServer; baseUrl?: string }

/** Gives other headers in place of those that the server refused, or that lack a right, or nothing when there are none. */
export type RenewHeaders = (refused: Headers, missingScope?: string) => Promise<Headers | undefined>

/** When a server last said that it has other tools, or ended: once it is started anew, it may be a newer one. */
const toolsChangedAt = new WeakMap<Client, number>()

export const haveToolsChanged = (client: Client, since: number): boolean =>
  (toolsChangedAt.get(client) ?? 0) >= since

/** Fails for an address that is none. `log` gets what a program says beside its answers. */
export function toToolServer(config: McpClientConfig, log?: (text: string) => void): ToolServer {
  const { transport } = config
  if (transport === 'memory')
    return {
      transport,
      target: config.server,
      open: async (signal) => greet(signal, await openLocal(config)),
    }
  if (transport === 'stdio') {
    const { command, args, env, cwd } = config
    const open = async (signal: AbortSignal) => {
      const program = { command, args, env: { ...createSanitizedEnv(), ...env }, cwd }
      return greet(signal, createStdioTransport(program, log))
    }
    return { transport, target: JSON.stringify(config), env, args, open }
  }
  const { headers } = config
  const url = new URL(config.url)
  const options = { requestInit: { headers }, fetch: tellMissingScope(createBoundedFetch()) }
  const open = async (signal: AbortSignal) => {
    try {
      return await greet(signal, new StreamableHTTPClientTransport(url, options))
    } catch (error) {
      const status = httpStatusOf(error) ?? 0
      if (transport !== 'sse' || status < 400 || status > 499) throw error
      return greet(signal, createSseTransport(url, options))
    }
  }
  return { transport, target: JSON.stringify(config), headers, open }
}

async function openLocal({ server }: { server: McpServer }): Promise<Transport> {
  const [here, there] = InMemoryTransport.createLinkedPair()
  await server.connect(there)
  return here
}

const greet = (signal: AbortSignal, transport: Transport): Promise<Client> =>
  greetServer(transport, { clientName: 'lumet-agent', signal, check: checkHealth })

/** Some servers greet everybody and then refuse every request. */
async function checkHealth(client: Client): Promise<void> {
  const noteChange = () => void toolsChangedAt.set(client, Date.now())
  client.setNotificationHandler(ToolListChangedNotificationSchema, noteChange)
  client.onclose = noteChange
  try {
    await listTools(client, { firstPageOnly: true })
  } catch (error) {
    throw new Error(`MCP connection failed health check: ${errorText(error)}`, { cause: error })
  }
}

/** The transports keep only the status of a refusal. */
function tellMissingScope(send: FetchLike): FetchLike {
  return async (url, init) => {
    const response = await send(url, init)
    const { error, scope } = response.status === 403 ? extractWWWAuthenticateParams(response) : {}
    if (error !== 'insufficient_scope' || !scope) return response
    await response.body?.cancel()
    throw new MissingScopeError(scope)
  }
}
