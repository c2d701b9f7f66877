import { extractWWWAuthenticateParams } from '@modelcontextprotocol/sdk/client/auth.js'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import type { FetchLike, Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js'
import { errorText, errorTextWithCause } from '@lumet/core/error-text'
import { createSanitizedEnv } from './blocked-env'
import { createBoundedFetch } from './bounded-fetch'
import { findHeld, type Held } from './held-by-other'
import { hideInAnswer, hideInError, type ServerAccess } from './hide-access-keys'
import {
  callTool,
  httpStatusOf,
  isOnlySessionRefused,
  listTools,
  maySessionBeForgotten,
  MissingScopeError,
  type McpTool,
  type McpToolResult,
} from './mcp-requests'
import { getPause } from './program-pause'
import {
  countPrograms,
  endResting,
  joinProgram,
  leaveClient,
  listAlike,
  noteCall,
  noteHeld,
  offerProgram,
  onClientClosed,
  waitForEnds,
} from './shared-programs'
import { createSseTransport } from './sse-transport'
import { AnswerTooLargeError, createStdioTransport } from './stdio-transport'

export type McpClientConfig =
  | { transport: 'stdio'; command: string; args?: string[]; env?: Record<string, string>; cwd?: string }
  | { transport: 'http' | 'sse'; url: string; headers?: Record<string, string>; renewHeaders?: RenewHeaders }
  | { transport: 'memory'; server: McpServer; baseUrl?: string }

type StdioConfig = Extract<McpClientConfig, { transport: 'stdio' }>

/** Gives other headers in place of those that the server refused, or that lack a right, or nothing when there are none. */
export type RenewHeaders = (
  refused: Record<string, string>,
  missingScope?: string,
) => Promise<Record<string, string> | undefined>

const CALL_TIMEOUT_MS = 60_000
/** Calls of a server in this process end by themselves, and may have a model sum up what they brought. */
const LOCAL_CALL_TIMEOUT_MS = 10 * 60_000

/** Not every server at an address tells that it has other tools since its last update. */
const TOOLS_AGE_MS = 10 * 60_000

/** Those whose programs were ended since they said too much at once. */
const overflown = new WeakSet<Client>()

/** When a server last said that it has other tools. */
const toolsChangedAt = new WeakMap<Client, number>()

/**
 * One MCP server of a source: a program that it starts, an address, or a server in this process. Connects with the first
 * call, and anew when the server has ended since. A program that nobody has asked for a while is ended.
 */
export class LumetMcpClient {
  private connection: Promise<Client> | undefined
  /** Also while it still connects, so that a server that never answers can be left. */
  private client: Client | undefined
  private isClosed = false
  private openRequests = 0
  /** What was asked over the present connection, and is not answered yet. */
  private asked = new Set<Promise<unknown>>()
  private idleTimer: NodeJS.Timeout | undefined
  private listedAt: number | undefined
  private hasOtherTools = false
  /** Over which connection the tools were last listed. */
  private listedBy: Client | undefined
  private headers: Record<string, string>

  /** Fails for an address that is none. */
  constructor(
    private readonly config: McpClientConfig,
    private readonly onStderr?: (text: string) => void,
  ) {
    if ('url' in config) new URL(config.url)
    this.headers = ('headers' in config && config.headers) || {}
  }

  listTools(): Promise<McpTool[]> {
    return this.request((client) => this.listToolsOf(client))
  }

  private async listToolsOf(client: Client): Promise<McpTool[]> {
    const tools = await listTools(client)
    this.listedAt = Date.now()
    this.listedBy = client
    this.hasOtherTools = false
    return tools
  }

  /** Whether the server may have other tools than those that were listed. */
  areToolsOutdated(): boolean {
    if (this.listedAt === undefined) return false
    const changedAt = (this.client && toolsChangedAt.get(this.client)) ?? 0
    return (
      this.hasOtherTools ||
      changedAt >= this.listedAt ||
      ('url' in this.config && Date.now() - this.listedAt > TOOLS_AGE_MS)
    )
  }

  /**
   * `checkTools` gets the tools before the first call of a server that was started anew. What it throws ends the call. One
   * that still runs may tell what it has just done by its tools' texts.
   */
  async callTool(
    name: string,
    args: Record<string, unknown>,
    signal?: AbortSignal,
    checkTools?: (tools: McpTool[]) => void,
  ): Promise<McpToolResult> {
    const timeout = this.config.transport === 'memory' ? LOCAL_CALL_TIMEOUT_MS : CALL_TIMEOUT_MS
    const call = () =>
      this.request(async (client) => {
        if (checkTools && this.listedBy !== client) checkTools(await this.listToolsOf(client))
        const result = await callTool(client, name, args, { timeout, signal })
        return { result, client }
      })
    let { result, client } = await call()
    const { config } = this
    if (config.transport === 'stdio')
      while (await this.obtainHeld(client, findHeld(result, config))) ({ result, client } = await call())
    return hideInAnswer(result, this.access)
  }

  /** Whether the call can be made now: by this program, or by the one that has its files and takes all from now on. */
  private async obtainHeld(client: Client, held: Held | undefined): Promise<boolean> {
    noteHeld(client, held !== undefined)
    if (!held) return false
    // Another call may have come to it first.
    if (client !== this.client) return true
    if (held === 'browser' && (await endResting(this.config, client))) return true
    const other = held === 'file' ? await joinProgram(this.config, client) : undefined
    if (!other) return waitForEnds(listAlike(this.config))
    if (client === this.client) {
      this.leave()
      void this.keepConnection(async (forget) => this.join(other, forget))
    } else await leaveClient(other)
    return true
  }

  private join(other: Client, forget: () => void): Client {
    this.client = other
    this.hasOtherTools = true
    onClientClosed(other, forget)
    return other
  }

  /** For good. */
  async close(): Promise<void> {
    this.isClosed = true
    clearTimeout(this.idleTimer)
    await this.disconnect()
  }

  private get access(): ServerAccess {
    return 'env' in this.config ? { env: this.config.env } : { headers: this.headers }
  }

  private async disconnect(): Promise<void> {
    const { client } = this
    this.connection = undefined
    this.client = undefined
    if (client) await leaveClient(client)
  }

  /** For a new connection. Calls that the server does still answer over this one are not done again. */
  private leave(): void {
    const { client, asked } = this
    this.connection = undefined
    this.client = undefined
    this.asked = new Set()
    void Promise.allSettled(asked).then(() => client && leaveClient(client).catch(() => {}))
  }

  private async request<T>(send: (client: Client) => Promise<T>): Promise<T> {
    clearTimeout(this.idleTimer)
    this.openRequests++
    try {
      return await this.requestOnce(send)
    } catch (error) {
      if (error instanceof Error) error.message = hideInError(errorTextWithCause(error), this.access)
      throw error
    } finally {
      if (--this.openRequests === 0 && this.config.transport === 'stdio' && !this.isClosed) {
        const end = () => void this.disconnect().catch(() => {})
        this.idleTimer = setTimeout(end, getPause(countPrograms())).unref()
      }
    }
  }

  private async requestOnce<T>(send: (client: Client) => Promise<T>): Promise<T> {
    const { headers } = this
    try {
      return await this.requestGreeted(send)
    } catch (error) {
      const missingScope = error instanceof MissingScopeError ? error.scope : undefined
      const isRefused = missingScope !== undefined || httpStatusOf(error) === 401
      if (!isRefused || !(await this.renewHeaders(headers, missingScope))) throw error
      return this.requestGreeted(send)
    }
  }

  /** A token may end at any moment. False when the user has to sign in again. */
  private async renewHeaders(refused: Record<string, string>, missingScope?: string): Promise<boolean> {
    // Another call may have come to it first.
    if (refused !== this.headers) return true
    const renewed = 'renewHeaders' in this.config && (await this.config.renewHeaders?.(refused, missingScope))
    if (!renewed) return false
    if (refused === this.headers) {
      this.headers = renewed
      this.leave()
    }
    return true
  }

  private async requestGreeted<T>(send: (client: Client) => Promise<T>): Promise<T> {
    const client = await this.getClient()
    try {
      return await this.ask(client, send)
    } catch (error) {
      // Else the agent would only hear that the connection was closed, and ask for as much again.
      if (overflown.has(client)) throw new AnswerTooLargeError()
      if (!maySessionBeForgotten(client, error)) throw error
      if (client === this.client) this.leave()
      if (!isOnlySessionRefused(error)) throw error
      return this.ask(await this.getClient(), send)
    }
  }

  private async ask<T>(client: Client, send: (client: Client) => Promise<T>): Promise<T> {
    const { asked } = this
    const noteEnd = noteCall(client)
    const answer = send(client)
    asked.add(answer)
    try {
      return await answer
    } finally {
      asked.delete(answer)
      noteEnd()
    }
  }

  private getClient(): Promise<Client> {
    return this.connection ?? this.keepConnection((forget) => this.open(forget))
  }

  private keepConnection(open: (forget: () => void) => Promise<Client>): Promise<Client> {
    const forget = () => {
      if (this.connection !== connection) return
      this.connection = undefined
      this.hasOtherTools = true
    }
    const connection = open(forget)
    connection.catch(forget)
    this.connection = connection
    return connection
  }

  private async open(forget: () => void): Promise<Client> {
    const { config } = this
    if (config.transport === 'stdio') return this.openProgram(config, forget)
    if (config.transport === 'memory') {
      const [here, there] = InMemoryTransport.createLinkedPair()
      await config.server.connect(there)
      return this.openOver(here, forget)
    }
    const url = new URL(config.url)
    const options = { requestInit: { headers: this.headers }, fetch: tellMissingScope(createBoundedFetch()) }
    try {
      return await this.openOver(new StreamableHTTPClientTransport(url, options), forget)
    } catch (error) {
      const status = httpStatusOf(error) ?? 0
      if (config.transport !== 'sse' || status < 400 || status > 499) throw error
      return this.openOver(createSseTransport(url, options), forget)
    }
  }

  private async openProgram(program: StdioConfig, forget: () => void): Promise<Client> {
    const others = listAlike(program)
    const ready = this.openOver(this.startProgram(program), forget)
    if (this.client) offerProgram(this.client, program, ready)
    try {
      return await ready
    } catch (error) {
      const other = this.isClosed ? undefined : await joinProgram(program)
      if (!other && !this.isClosed && (await waitForEnds(others))) return this.openProgram(program, forget)
      if (!other) throw error
      if (!this.isClosed) return this.join(other, forget)
      await leaveClient(other)
      throw error
    }
  }

  private startProgram(program: StdioConfig): Transport {
    const { onStderr } = this
    const stderr = onStderr ? 'pipe' : 'ignore'
    const { command, args, env, cwd } = program
    const wholeEnv = { ...createSanitizedEnv(), ...env }
    const transport = createStdioTransport({ command, args, env: wholeEnv, cwd, stderr })
    transport.stderr?.on('data', (chunk: Buffer) => onStderr?.(chunk.toString()))
    return transport
  }

  private async openOver(transport: Transport, onClose: () => void): Promise<Client> {
    if (this.isClosed) throw new Error('Connection closed')
    const client = new Client({ name: 'lumet-agent', version: '1.0.0' })
    this.client = client
    // A program that was started anew may be a newer one.
    this.hasOtherTools = true
    client.setNotificationHandler(ToolListChangedNotificationSchema, () => {
      toolsChangedAt.set(client, Date.now())
    })
    client.onerror = (error) => {
      if (error instanceof AnswerTooLargeError) overflown.add(client)
    }
    try {
      await client.connect(transport)
      await checkHealth(client)
      // Not before: the end of a first attempt is not that of the connection which follows it.
      client.onclose = onClose
      return client
    } catch (error) {
      await client.close().catch(() => {})
      throw error
    }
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

/** Some servers greet everybody and then refuse every request. */
async function checkHealth(client: Client): Promise<void> {
  try {
    await listTools(client, { firstPageOnly: true })
  } catch (error) {
    throw new Error(`MCP connection failed health check: ${errorText(error)}`, { cause: error })
  }
}
