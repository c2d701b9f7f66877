import { createBoundedFetch } from '@lumet/shared/mcp/bounded-fetch'
import { hideInAnswer, hideInError } from '@lumet/shared/mcp/hide-access-keys'
import { callTool, isSessionForgotten, listTools } from '@lumet/shared/mcp/mcp-requests'
import { createSseTransport } from '@lumet/shared/mcp/sse-transport'
import { createStdioTransport } from '@lumet/shared/mcp/stdio-transport'
import { identifyTool } from '@lumet/shared/mcp/tool-identity'
import { TOOL_CHANGED } from '@lumet/shared/mcp/tool-pool'
import { makeSafeName } from '@lumet/shared/utils/safe-name'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { getDefaultEnvironment } from '@modelcontextprotocol/sdk/client/stdio.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import type { Tool as McpToolDefinition } from '@modelcontextprotocol/sdk/types.js'
import { fetchUrl } from './http-fetch'
import { asRecord } from './settings/settings-file'

/** One server, whoever named it: the client of the session, the settings, or a single call. */
export interface McpServer {
  name: string
  transport: 'stdio' | 'http' | 'sse' | 'client'
  command?: string
  args?: string[]
  env?: Record<string, string>
  cwd?: string
  url?: string
  headers?: Record<string, string>
  /** Of a server that lives in the client's process. */
  openTransport?: () => Transport
  /** Milliseconds for one call. */
  timeout?: number
  trust?: boolean
  includeTools?: string[]
  excludeTools?: string[]
}

const CONNECT_TIMEOUT_MS = 60_000
const CALL_TIMEOUT_MS = 600_000
/** Sessions mostly don't say that they are done with a server. */
const IDLE_MS = 10 * 60_000
/** While few are open, a session's own outlast a pause: with them ends what a server remembers, such as an open page. */
const FEW_CONNECTIONS = 20
const PAUSE_MS = 60 * 60_000
/** A longer message closes the connection, and with it ends what other sessions do there. */
const LONGEST_MESSAGE = 64 * 1024 * 1024
/** So say servers of browsers and databases when another program of theirs has the files. */
const HELD_BY_OTHER = /browser is already (in use|running)|could not set lock/i
const PROXY_VARIABLES = /^(https?|no|all)_proxy$/i

interface Connection {
  client: Client
  processId(): number | null
  openedAt: number
  openCalls: number
  lastUsed: number
  /** The next call gets a new one. This one ends with the last call that the server does still answer. */
  leave(): void
  isLeft?: boolean
}

interface Opening {
  /** The server as it was named, and the way to it. */
  target: string
  /** The session that has called over it: what the server remembers is that session's alone. */
  session?: string
  connection: Promise<Connection>
}

/** The one that was called last stands last. */
const openings = new Set<Opening>()

interface Caller {
  /** None, where the server remembers nothing that is a session's. */
  session?: string
  isListing?: boolean
}

/** Over which connection a tool was last described so. */
const describedBy = new WeakMap<McpToolDefinition, Client>()

/** The user agreed to this very tool. A server that was started anew may have another one of that name. */
async function requireSameTool(client: Client, tool: McpToolDefinition): Promise<void> {
  if (describedBy.get(tool) === client) return
  const now = (await listTools(client)).find(({ name }) => name === tool.name)
  if (!now || identifyTool(now) !== identifyTool(tool)) throw new Error(TOOL_CHANGED)
  describedBy.set(tool, client)
}

function pairs(value: unknown): Record<string, string> {
  if (!Array.isArray(value)) return asRecord(value) as Record<string, string>
  return Object.fromEntries(value.map(asRecord).map((entry) => [String(entry.name), String(entry.value)]))
}

/** Reads a server as clients, settings and single calls write it. */
export function toMcpServer(name: string, value: unknown): McpServer {
  const { type, transport, httpUrl, url, env, headers, ...server } = asRecord(value)
  const address = (httpUrl ?? url) as string | undefined
  return {
    ...(server as Partial<McpServer>),
    name,
    transport: !address ? 'stdio' : (transport ?? type) === 'sse' ? 'sse' : 'http',
    ...(address && { url: address, headers: pairs(headers) }),
    ...(!address && { env: pairs(env) }),
  }
}

const proxyVariables = () =>
  Object.fromEntries(Object.entries(process.env).filter(([name]) => PROXY_VARIABLES.test(name)))

function createTransport(server: McpServer): Transport & { pid?: number | null } {
  if (server.openTransport) return server.openTransport()
  if (server.transport === 'stdio') {
    if (!server.command) throw new Error('it has neither a command nor a URL')
    return createStdioTransport({
      command: server.command,
      args: server.args,
      cwd: server.cwd,
      env: {
        ...getDefaultEnvironment(),
        ...(proxyVariables() as Record<string, string>),
        ...server.env,
      },
    })
  }
  const url = new URL(server.url ?? '')
  const options = {
    requestInit: { headers: server.headers },
    fetch: createBoundedFetch(LONGEST_MESSAGE, fetchUrl),
  }
  return server.transport === 'sse'
    ? createSseTransport(url, options)
    : new StreamableHTTPClientTransport(url, options)
}

/** The model reads it, and it is logged. */
function withoutKeys(error: unknown, server: McpServer): unknown {
  if (error instanceof Error) error.message = hideInError(error.message, server)
  return error
}

async function openConnection(server: McpServer, forget: () => void): Promise<Connection> {
  const client = new Client({ name: 'orvan-code', version: '1.0.0' })
  client.onclose = forget
  client.onerror = (error) =>
    console.error(`MCP server ${server.name}: ${hideInError(error.message, server)}`)
  const transport = createTransport(server)
  try {
    await client.connect(transport, { timeout: CONNECT_TIMEOUT_MS })
  } catch (error) {
    await client.close().catch(() => {})
    throw withoutKeys(error, server)
  }
  const connection: Connection = {
    client,
    processId: () => transport.pid ?? null,
    openedAt: Date.now(),
    openCalls: 0,
    lastUsed: Date.now(),
    leave() {
      forget()
      connection.isLeft = true
    },
  }
  return connection
}

function describeTarget({ name: _name, trust: _trust, timeout: _timeout, ...target }: McpServer): string {
  // A program keeps to the proxy with which it was started; the next call may be meant to go by another.
  return JSON.stringify(target.transport === 'stdio' ? [target, proxyVariables()] : target)
}

const openingsOf = (target: string) => [...openings].filter((opening) => opening.target === target)

function endOpening(opening: Opening): void {
  openings.delete(opening)
  const { target, connection } = opening
  if (openingsOf(target).some((other) => other.connection === connection)) return
  void connection.then(({ client }) => client.close()).catch(() => {})
}

/** Some servers run only once, such as those that lock their files: then sessions share one. */
function joinOther(target: string, session: string): Promise<Connection> | undefined {
  const known = openingsOf(target)
  const own = known.find((opening) => opening.session === session)
  const other = known.findLast(({ connection }) => connection !== own?.connection)
  if (!other) return undefined
  openings.add({ ...other, session })
  if (own) endOpening(own)
  return other.connection
}

/** A session's first call takes over a connection that no other has used. Tools are listed over any. */
function getConnection(server: McpServer, { session, isListing }: Caller): Promise<Connection> {
  const target = describeTarget(server)
  const known =
    openingsOf(target).find((opening) => opening.session === session) ??
    openingsOf(target).find((opening) => isListing || opening.session === undefined)
  if (known && !isListing) {
    openings.delete(known)
    openings.add({ ...known, session })
  }
  if (known) return known.connection
  const forget = () => {
    for (const opening of openings) if (opening.connection === connection) openings.delete(opening)
  }
  const connection: Promise<Connection> = openConnection(server, forget)
  openings.add({ target, session: isListing ? undefined : session, connection })
  return connection.catch((error: unknown) => {
    forget()
    const other = session && joinOther(target, session)
    if (!other) throw error
    return other
  })
}

async function withConnection<Result>(
  server: McpServer,
  caller: Caller,
  use: (client: Client) => Promise<Result>,
  triedAt = Infinity,
): Promise<Result> {
  const connection = await getConnection(server, caller)
  const { client } = connection
  connection.openCalls++
  try {
    return await use(client)
  } catch (error) {
    // The next one may be another session's, and forgotten as well.
    if (connection.openedAt >= triedAt || !isSessionForgotten(client, error)) throw withoutKeys(error, server)
    connection.leave()
  } finally {
    connection.openCalls--
    connection.lastUsed = Date.now()
    if (connection.isLeft && connection.openCalls === 0) void client.close().catch(() => {})
  }
  return withConnection(server, caller, use, Math.min(triedAt, Date.now()))
}

export function listServerTools(server: McpServer, session?: string): Promise<McpToolDefinition[]> {
  return withConnection(server, { session, isListing: true }, async (client) => {
    const tools = await listTools(client)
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
  const call = () =>
    withConnection(server, { session }, async (client) => {
      if (meant) await requireSameTool(client, meant)
      return callTool(client, toolName, args, { ...rest, timeout })
    })
  let result = await call()
  const isHeld = result.isError && HELD_BY_OTHER.test(JSON.stringify(result.content))
  if (isHeld && session && joinOther(describeTarget(server), session)) result = await call()
  return hideInAnswer(result, server)
}

/** Ends the servers that nobody has used for a while; gives the way to stop looking. */
export function closeIdleServers(): () => void {
  const timer = setInterval(() => {
    for (const opening of openings) {
      void opening.connection.then(
        ({ openCalls, lastUsed }) => {
          const mayPause = opening.session !== undefined && openings.size <= FEW_CONNECTIONS
          if (openCalls === 0 && Date.now() - lastUsed > (mayPause ? PAUSE_MS : IDLE_MS)) endOpening(opening)
        },
        () => {},
      )
    }
  }, 60_000)
  timer.unref()
  return () => clearInterval(timer)
}

/** Ends what only this session has used. */
export function closeSessionServers(session: string): void {
  for (const opening of openings) if (opening.session === session) endOpening(opening)
}

/** For the engine's end, which waits for no server. */
export async function killServers(): Promise<void> {
  const opened = await Promise.race([
    Promise.allSettled([...openings].map(({ connection }) => connection)),
    new Promise<[]>((resolve) => setTimeout(() => resolve([]), 200)),
  ])
  for (const result of opened) {
    const pid = result.status === 'fulfilled' ? result.value.processId() : null
    if (pid === null) continue
    try {
      process.kill(pid)
    } catch {
      // It has ended by itself.
    }
  }
}

/** The app's own server, with its own tools and those of all sources. */
export const APP_SERVER_NAME = 'lumet_sources'

/** Model endpoints take names of at most 64 letters, digits, underscores and hyphens. */
export function toModelName(trueName: string): string {
  return makeSafeName(trueName, { forbidden: /[^A-Za-z0-9_-]/g, joint: '_', maxLength: 64 })
}

/** As rules name the tool, and the app shows it. */
export function trueNameFor(serverName: string, toolName: string): string {
  // There, the source's name stands in the tool's name already.
  return serverName === APP_SERVER_NAME ? `mcp__${toolName}` : `mcp__${serverName}__${toolName}`
}
