import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { BLOCKED_ENV_VARS } from './blocked-env'

export type McpClientConfig =
  | { transport: 'stdio'; command: string; args?: string[]; env?: Record<string, string> }
  | { transport: 'http'; url: string; headers?: Record<string, string> }

/** One MCP server of a source: a program that it starts, or an address. Connects with the first call. */
export class LumetMcpClient {
  private readonly client = new Client({ name: 'lumet-agent', version: '1.0.0' })
  private readonly transport: Transport
  private connected = false

  /** Fails for an address that is none. */
  constructor(config: McpClientConfig) {
    this.transport =
      config.transport === 'stdio'
        ? new StdioClientTransport({
            command: config.command,
            args: config.args,
            env: { ...inheritedEnv(), ...config.env },
          })
        : new StreamableHTTPClientTransport(new URL(config.url), {
            requestInit: { headers: config.headers },
          })
  }

  async connect(): Promise<void> {
    if (this.connected) return
    await this.client.connect(this.transport)
    try {
      // Some servers greet everybody and then refuse every request.
      await this.client.listTools()
    } catch (error) {
      await this.client.close()
      const message = `MCP connection failed health check: ${(error as Error).message}`
      throw new Error(message, { cause: error })
    }
    this.connected = true
  }

  async listTools(): Promise<Tool[]> {
    await this.connect()
    return (await this.client.listTools()).tools
  }

  async callTool(name: string, args: Record<string, unknown>): Promise<unknown> {
    await this.connect()
    return this.client.callTool({ name, arguments: args })
  }

  async close(): Promise<void> {
    if (!this.connected) return
    this.connected = false
    await this.client.close()
  }
}

function inheritedEnv(): Record<string, string> {
  const entries = Object.entries(process.env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && !BLOCKED_ENV_VARS.includes(entry[0]),
  )
  return Object.fromEntries(entries)
}
