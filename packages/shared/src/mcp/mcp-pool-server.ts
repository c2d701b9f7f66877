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
import type { PoolToolResult, ToolPool } from './tool-pool'

const PREFIX = 'mcp__'

/** Serves pools to the agent engine as one MCP server on this machine. Of two tools with one name, the first counts. */
export class McpPoolServer {
  private http: HttpServer | undefined
  /** One a request that is being answered. */
  private readonly answering = new Set<Server>()
  /** By the number that the engine gave the call; a stop comes as a request of its own. */
  private readonly calls = new Map<RequestId, AbortController>()
  /** Other users of this machine reach the port, too. */
  private readonly key = randomBytes(24).toString('base64url')

  /** Asked before every call; a text that it gives refuses the call and is what the agent reads instead. */
  checkCall?: (name: string, args: Record<string, unknown>) => Promise<string | undefined>

  constructor(
    private readonly pools: readonly ToolPool[],
    private readonly debug: (text: string) => void = () => {},
  ) {}

  get port(): number {
    return (this.http?.address() as AddressInfo | null | undefined)?.port ?? 0
  }

  get url(): string {
    return `http://127.0.0.1:${this.port}/mcp?key=${this.key}`
  }

  async start(): Promise<string> {
    if (this.http) return this.url
    const http = createServer((request, response) => {
      this.answer(request, response).catch((error: Error) => {
        this.debug(`[McpPoolServer] Request failed: ${error.message}`)
        if (response.headersSent) response.destroy()
        else response.writeHead(500).end()
      })
    })
    await new Promise<void>((resolve, reject) => {
      http.once('error', reject)
      http.listen(0, '127.0.0.1', resolve)
    })
    http.on('error', (error) => this.debug(`[McpPoolServer] ${error.message}`))
    this.http = http
    this.debug(`[McpPoolServer] Listening on 127.0.0.1:${this.port}`)
    return this.url
  }

  async stop(): Promise<void> {
    const { http } = this
    if (!http) return
    this.http = undefined
    // Ends the calls that still run: nothing of them may go on once their session is gone.
    await Promise.all([...this.answering].map((server) => server.close()))
    await new Promise((resolve) => {
      http.close(resolve)
      http.closeAllConnections()
    })
  }

  /** Each request has a protocol server of its own: one that is shared would send answers to the wrong caller. */
  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? '/', this.url)
    if (pathname !== '/mcp') return void response.writeHead(404).end('Not Found')
    // A web page could reach this port, under a name of its own too; the engine sends no origin.
    const isFromPage =
      request.headers.host !== `127.0.0.1:${this.port}` || request.headers.origin !== undefined
    if (isFromPage || searchParams.get('key') !== this.key) {
      return void response.writeHead(403).end('Forbidden')
    }
    const server = this.createProtocolServer()
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined })
    this.answering.add(server)
    response.once('close', () => {
      this.answering.delete(server)
      void server.close()
    })
    await server.connect(transport)
    await transport.handleRequest(request, response)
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
