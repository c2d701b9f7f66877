import { extractWWWAuthenticateParams } from '@modelcontextprotocol/sdk/client/auth.js'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import type { FetchLike, Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js'
import { errorText } from '@lumet/core/error-text'
import { createSanitizedEnv } from './blocked-env'
import { createBoundedFetch } from './bounded-fetch'
import { leaveServers, type ToolServer } from './connections/connections'
import { greetServer } from './connections/greet-server'
import { callServer, withConnection } from './connections/with-connection'
import {
  callTool,
  httpStatusOf,
  listTools,
  MissingScopeError,
  type McpTool,
  type McpToolResult,
} from './mcp-requests'
import { createSseTransport } from './sse-transport'
import { createStdioTransport } from './stdio-transport'

type Headers = Record<string, string>

export type McpClientConfig =
  | { transport: 'stdio'; command: string; args?: string[]; env?: Record<string, string>; cwd?: string }
  | { transport: 'http' | 'sse'; url: string; headers?: Headers; renewHeaders?: RenewHeaders }
  | { transport: 'memory'; server: McpServer; baseUrl?: string }

/** Gives other headers in place of those that the server refused, or that lack a right, or nothing when there are none. */
export type RenewHeaders = (refused: Headers, missingScope?: string) => Promise<Headers | undefined>

const CALL_TIMEOUT_MS = 60_000
/** Calls of a server in this process end by themselves, and may have a model sum up what they brought. */
const LOCAL_CALL_TIMEOUT_MS = 10 * 60_000

/** Not every server at an address tells that it has other tools since its last update. */
const TOOLS_AGE_MS = 10 * 60_000

/** When a server last said that it has other tools, or ended: once it is started anew, it may be a newer one. */
const toolsChangedAt = new WeakMap<Client, number>()

/**
 * One MCP server of a source: a program that is started, an address, or a server in this process. Connects with the first
 * request, and anew when the server has ended since.
 */
export class LumetMcpClient {
  private server: ToolServer
  private isClosed = false
  private listedAt = 0
  /** Over which connection the tools were last listed. */
  private listedBy: Client | undefined

  /** Fails for an address that is none. */
  constructor(
    private readonly config: McpClientConfig,
    private readonly onStderr?: (text: string) => void,
  ) {
    this.server = this.describeServer('headers' in config ? config.headers : undefined)
  }

  private describeServer(headers: Headers = {}): ToolServer {
    const { config } = this
    const { transport } = config
    if (transport === 'memory')
      return { transport, target: config.server, open: (signal) => this.greet(signal, openInMemory(config)) }
    if (transport === 'stdio') {
      const { env, args } = config
      const open = (signal: AbortSignal) => this.greet(signal, startProgram(config, this.onStderr))
      return { transport, target: JSON.stringify(config), env, args, open }
    }
    const url = new URL(config.url)
    const options = { requestInit: { headers }, fetch: tellMissingScope(createBoundedFetch()) }
    const open = async (signal: AbortSignal) => {
      try {
        return await this.greet(signal, new StreamableHTTPClientTransport(url, options))
      } catch (error) {
        const status = httpStatusOf(error) ?? 0
        if (transport !== 'sse' || status < 400 || status > 499) throw error
        return this.greet(signal, createSseTransport(url, options))
      }
    }
    return { transport, target: JSON.stringify([transport, config.url, headers]), headers, open }
  }

  private async greet(signal: AbortSignal, transport: Transport | Promise<Transport>): Promise<Client> {
    if (this.isClosed) throw new Error('Connection closed')
    return greetServer(await transport, { clientName: 'lumet-agent', signal, check: checkHealth })
  }

  listTools(): Promise<McpTool[]> {
    // Who wants to hear what a program says has to start one.
    const caller = { user: this, isListing: !this.onStderr, isTest: !!this.onStderr }
    return this.request((server) => withConnection(server, caller, (client) => this.listToolsOf(client)))
  }

  private async listToolsOf(client: Client): Promise<McpTool[]> {
    const tools = await listTools(client)
    this.listedAt = Date.now()
    this.listedBy = client
    return tools
  }

  /** Whether the server may have other tools than those that were listed. */
  areToolsOutdated(): boolean {
    if (!this.listedBy) return false
    const isOld = 'url' in this.config && Date.now() - this.listedAt > TOOLS_AGE_MS
    return isOld || (toolsChangedAt.get(this.listedBy) ?? 0) >= this.listedAt
  }

  /**
   * `checkTools` gets the tools before the first call of a server that was started anew. What it throws ends the call. One
   * that still runs may tell what it has just done by its tools' texts.
   */
  callTool(
    name: string,
    args: Record<string, unknown>,
    signal?: AbortSignal,
    checkTools?: (tools: McpTool[]) => void,
  ): Promise<McpToolResult> {
    const timeout = this.config.transport === 'memory' ? LOCAL_CALL_TIMEOUT_MS : CALL_TIMEOUT_MS
    return this.request((server) =>
      callServer(server, this, async (client) => {
        if (checkTools && this.listedBy !== client) checkTools(await this.listToolsOf(client))
        return callTool(client, name, args, { timeout, signal })
      }),
    )
  }

  /** For good. */
  async close(): Promise<void> {
    this.isClosed = true
    await leaveServers(this)
  }

  private async request<T>(send: (server: ToolServer) => Promise<T>): Promise<T> {
    const { server } = this
    try {
      return await send(server)
    } catch (error) {
      const missingScope = error instanceof MissingScopeError ? error.scope : undefined
      const isRefused = missingScope !== undefined || httpStatusOf(error) === 401
      if (!isRefused || !(await this.renewHeaders(server, missingScope))) throw error
      return await send(this.server)
    } finally {
      // It may have got another connection meanwhile.
      if (this.isClosed) await leaveServers(this)
    }
  }

  /** A token may end at any moment. False when the user has to sign in again. */
  private async renewHeaders(refused: ToolServer, missingScope?: string): Promise<boolean> {
    // Another call may have come to it first.
    if (refused !== this.server) return true
    const renew = 'renewHeaders' in this.config ? this.config.renewHeaders : undefined
    const renewed = await renew?.(refused.headers ?? {}, missingScope)
    if (!renewed) return false
    if (refused === this.server) this.server = this.describeServer(renewed)
    return true
  }
}

async function openInMemory({ server }: { server: McpServer }): Promise<Transport> {
  const [here, there] = InMemoryTransport.createLinkedPair()
  await server.connect(there)
  return here
}

function startProgram(
  { command, args, env, cwd }: Extract<McpClientConfig, { transport: 'stdio' }>,
  log?: (text: string) => void,
): Transport {
  return createStdioTransport({ command, args, env: { ...createSanitizedEnv(), ...env }, cwd }, log)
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
