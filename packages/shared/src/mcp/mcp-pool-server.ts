import { createServer, type IncomingMessage, type Server as HttpServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { CallToolRequestSchema, ListToolsRequestSchema, type Tool } from '@modelcontextprotocol/sdk/types.js'

/** The tools of a session's sources, each named `mcp__<slug>__<tool>`. */
export interface ToolPool {
  getProxyToolDefs(): { name: string; description?: string; inputSchema: Tool['inputSchema'] }[]
  /** A failure is a result too. */
  callTool(name: string, args: Record<string, unknown>): Promise<{ content: string; isError: boolean }>
}

const PREFIX = 'mcp__'

/** Serves a pool to the agent engine as one MCP server on this machine. */
export class McpPoolServer {
  private http: HttpServer | undefined

  constructor(
    private readonly pool: ToolPool,
    private readonly debug: (text: string) => void = () => {},
  ) {}

  get port(): number {
    return (this.http?.address() as AddressInfo | null | undefined)?.port ?? 0
  }

  get url(): string {
    return `http://127.0.0.1:${this.port}/mcp`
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
    await new Promise((resolve) => {
      http.close(resolve)
      http.closeAllConnections()
    })
  }

  /** Each request has a protocol server of its own: one that is shared would send answers to the wrong caller. */
  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = new URL(request.url ?? '/', this.url)
    if (pathname !== '/mcp') return void response.writeHead(404).end('Not Found')
    // A web page could reach this port, under a name of its own too; the engine sends no origin.
    if (request.headers.host !== `127.0.0.1:${this.port}` || request.headers.origin !== undefined) {
      return void response.writeHead(403).end('Forbidden')
    }
    const server = this.createProtocolServer()
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined })
    response.once('close', () => void server.close())
    await server.connect(transport)
    await transport.handleRequest(request, response)
  }

  private createProtocolServer(): Server {
    const server = new Server({ name: 'lumet-pool-proxy', version: '1.0.0' }, { capabilities: { tools: {} } })
    server.setRequestHandler(ListToolsRequestSchema, () => ({
      tools: this.pool
        .getProxyToolDefs()
        .map(({ name, ...tool }) => ({ ...tool, name: name.slice(PREFIX.length) })),
    }))
    server.setRequestHandler(CallToolRequestSchema, async ({ params }) => {
      const { content, isError } = await this.pool.callTool(PREFIX + params.name, params.arguments ?? {})
      return { content: [{ type: 'text', text: content }], ...(isError && { isError }) }
    })
    return server
  }
}
