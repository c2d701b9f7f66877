import { debug } from '@lumet/core/scoped-logger'
import { randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type Server as HttpServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import {
  CallToolRequestSchema,
  CancelledNotificationSchema,
  ListToolsRequestSchema,
  type CallToolResult,
  type RequestId,
} from '@modelcontextprotocol/sdk/types.js'
import { SERVER_MARK, TOOL_CHANGED, type PoolToolResult, type ToolPool } from './tool-pool'

const PREFIX = 'mcp__'

/** The servers that run, by their keys. They share a port: each lasts as long as its session's agent, and there may be thousands. */
const running = new Map<string, McpPoolServer>()
let listening: Promise<HttpServer> | undefined

async function listen(): Promise<HttpServer> {
  const http = createServer((request, response) => {
    // Any program of this machine can ask for what is no address.
    const address = URL.parse(request.url ?? '/', 'http://127.0.0.1')
    if (address?.pathname !== '/mcp') return void response.writeHead(404).end('Not Found')
    // A web page could reach this port, under a name of its own too; the engine sends no origin.
    const isFromPage =
      request.headers.host !== `127.0.0.1:${portOf(http)}` || request.headers.origin !== undefined
    const server = running.get(address.searchParams.get('key') ?? '')
    if (isFromPage || !server) return void response.writeHead(403).end('Forbidden')
    void server.answer(request, response)
  })
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject)
    http.listen(0, '127.0.0.1', resolve)
  })
  http.on('error', (error) => debug(`[McpPoolServer] ${error.message}`))
  debug(`[McpPoolServer] Listening on 127.0.0.1:${portOf(http)}`)
  return http
}

const portOf = (http: HttpServer): number => (http.address() as AddressInfo | null)?.port ?? 0

/** Serves pools to the agent engine as one MCP server on this machine. Of two tools with one name, the first counts. */
export class McpPoolServer {
  /** One a request that is being answered. */
  private readonly answering = new Map<Server, ServerResponse>()
  /** By the number that the engine gave the call; a stop comes as a request of its own. */
  private readonly calls = new Map<RequestId, AbortController>()
  /** Tells the agents apart, and other users of this machine reach the port, too. */
  private readonly key = randomBytes(24).toString('base64url')
  url = ''

  /** Asked before every call; a text that it gives refuses the call and is what the agent reads instead. */
  checkCall?: (name: string, args: Record<string, unknown>) => Promise<string | undefined>

  constructor(private readonly pools: readonly ToolPool[]) {}

  async start(): Promise<string> {
    running.set(this.key, this)
    try {
      const http = await (listening ??= listen())
      return (this.url = `http://127.0.0.1:${portOf(http)}/mcp?key=${this.key}`)
    } catch (error) {
      running.delete(this.key)
      listening = undefined
      throw error
    }
  }

  async stop(): Promise<void> {
    if (!running.delete(this.key)) return
    // Ends the calls that still run: nothing of them may go on once their session is gone.
    await Promise.all([...this.answering.keys()].map((server) => server.close()))
    for (const response of this.answering.values()) response.destroy()
    if (running.size > 0) return
    const http = await listening
    // Another one may have started meanwhile.
    if (running.size > 0 || !http) return
    listening = undefined
    await new Promise((resolve) => {
      http.close(resolve)
      http.closeAllConnections()
    })
  }

  /** Each request has a protocol server of its own: one that is shared would send answers to the wrong caller. */
  async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const server = this.createProtocolServer()
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined })
    this.answering.set(server, response)
    response.once('close', () => {
      this.answering.delete(server)
      void server.close()
    })
    try {
      await server.connect(transport)
      await transport.handleRequest(request, response)
    } catch (error) {
      debug(`[McpPoolServer] Request failed: ${(error as Error).message}`)
      if (response.headersSent) response.destroy()
      else response.writeHead(500).end()
    }
  }

  private createProtocolServer(): Server {
    const server = new Server({ name: 'lumet-pool-proxy', version: '1.0.0' }, { capabilities: { tools: {} } })
    server.setRequestHandler(ListToolsRequestSchema, () => {
      const tools = this.pools.flatMap((pool) => pool.getProxyToolDefs()).reverse()
      const byName = new Map(tools.map((tool) => [tool.name, tool]))
      return {
        tools: [...byName.values()]
          .reverse()
          .map(({ name, ...tool }) => ({ ...tool, name: name.slice(PREFIX.length) })),
      }
    })
    server.setRequestHandler(CallToolRequestSchema, async ({ params }, { requestId, signal }) => {
      const name = PREFIX + params.name
      const pool = this.pools.find((candidate) => candidate.isProxyTool(name))
      if (!pool) return toAnswer({ content: `Unknown MCP proxy tool: ${name}`, isError: true })
      const args = params.arguments ?? {}
      const stop = new AbortController()
      this.calls.set(requestId, stop)
      try {
        const refusal = await this.checkCall?.(name, args)
        if (refusal !== undefined) return toAnswer({ content: refusal, isError: true })
        // What the user agreed to was meant for the tool that the turn began with.
        const known = pool.getProxyToolDefs().find((tool) => tool.name === name)?._meta?.[SERVER_MARK]
        const meant = params._meta?.[SERVER_MARK] ?? known
        if (known && meant !== known) return toAnswer({ content: TOOL_CHANGED, isError: true })
        stop.signal.throwIfAborted()
        return toAnswer(await pool.callTool(name, args, AbortSignal.any([signal, stop.signal])))
      } finally {
        this.calls.delete(requestId)
      }
    })
    server.setNotificationHandler(CancelledNotificationSchema, ({ params: { requestId } }) => {
      if (requestId !== undefined) this.calls.get(requestId)?.abort()
    })
    return server
  }
}

function toAnswer({ content, images = [], isError }: PoolToolResult): CallToolResult {
  return { content: [{ type: 'text', text: content }, ...images], ...(isError && { isError }) }
}
