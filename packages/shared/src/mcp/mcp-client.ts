import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { leaveServers, type ToolServer } from './connections/connections'
import { callServer, withConnection } from './connections/with-connection'
import { askForTools, listToolsSoon, type ListedTools } from './listed-tools'
import { callTool, httpStatusOf, MissingScopeError, type McpTool, type McpToolResult } from './mcp-requests'
import { haveToolsChanged, toToolServer, type McpClientConfig } from './source-server'

const CALL_TIMEOUT_MS = 60_000
/** Calls of a server in this process end by themselves, and may have a model sum up what they brought. */
const LOCAL_CALL_TIMEOUT_MS = 10 * 60_000

/** Not every server at an address tells that it has other tools since its last update. */
const TOOLS_AGE_MS = 10 * 60_000

/** What one chat asks of one MCP server of a source. It is reached with the first request, and anew when it has ended since. */
export class LumetMcpClient {
  /** With the headers that it takes now. */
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
    this.server = toToolServer(config, onStderr)
  }

  /** For a turn, a server that is at work has the tools that it had before. */
  listTools({ isForTurn = false } = {}): Promise<McpTool[]> {
    // Who wants to hear what a program says has to start one.
    const caller = { user: this, isListing: !this.onStderr, isTest: !!this.onStderr }
    const list = isForTurn ? listToolsSoon : askForTools
    return this.request((server) =>
      withConnection(server, caller, async (client) => this.noteTools(client, await list(client))),
    )
  }

  private noteTools(client: Client, { tools, listedAt }: ListedTools): McpTool[] {
    this.listedAt = listedAt
    this.listedBy = client
    return tools
  }

  /** Whether the server may have other tools than those that were listed. */
  areToolsOutdated(): boolean {
    if (!this.listedBy) return false
    const isOld = 'url' in this.config && Date.now() - this.listedAt > TOOLS_AGE_MS
    return isOld || haveToolsChanged(this.listedBy, this.listedAt)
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
        if (checkTools && this.listedBy !== client)
          checkTools(this.noteTools(client, await askForTools(client)))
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
    if (this.isClosed) throw new Error('Connection closed')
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
    const { config } = this
    if (!('renewHeaders' in config)) return false
    const headers = await config.renewHeaders?.(refused.headers ?? {}, missingScope)
    if (!headers) return false
    if (refused === this.server) this.server = toToolServer({ ...config, headers })
    return true
  }
}
