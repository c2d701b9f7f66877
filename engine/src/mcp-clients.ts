import { errorText } from '@lumet/core/error-text'
import { waitAtMost } from '@lumet/core/time-limit'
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
import { randomInt } from 'node:crypto'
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
/** How much later than the newest connection an older one may answer. */
const SILENCE_MS = 3000
const PROXY_VARIABLES = /^(https?|no|all)_proxy$/i

interface Connection {
  server: McpServer
  /** The server as it was named, and the way to it. */
  target: string
  /** Those that have called over it: what the server remembers is theirs alone. */
  sessions: Set<string>
  /** The server remembers nothing of a session, or can't tell them apart. */
  isShared: boolean
  /** Another program has the files that this one needs. */
  isHeld: boolean
  client: Promise<Client>
  /** Of a program that was started. */
  processId: () => number | null | undefined
  openedAt: number
  openCalls: number
  lastUsed: number
}

/** One that is left is no longer among them, and ends with the last call that the server does still answer. */
const connections = new Set<Connection>()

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

async function connect(server: McpServer, transport: Transport, forget: () => void): Promise<Client> {
  const client = new Client({ name: 'orvan-code', version: '1.0.0' })
  // Some servers mix up the answers to requests of several connections that have the same number.
  Object.assign(client, { _requestMessageId: randomInt(2 ** 40) })
  client.onclose = forget
  client.onerror = (error) =>
    console.error(`MCP server ${server.name}: ${hideInError(error.message, server)}`)
  try {
    await client.connect(transport, { timeout: CONNECT_TIMEOUT_MS })
    return client
  } catch (error) {
    await client.close().catch(() => {})
    // A plain one: callers must not take it for a call that the server has got.
    throw new Error(errorText(error))
  }
}

function describeTarget({ name: _name, trust: _trust, timeout: _timeout, ...target }: McpServer): string {
  // A program keeps to the proxy with which it was started; the next call may be meant to go by another.
  return JSON.stringify(target.transport === 'stdio' ? [target, proxyVariables()] : target)
}

const connectionsTo = (target: string) => [...connections].filter((known) => known.target === target)

async function leaveConnection(connection: Connection): Promise<void> {
  connections.delete(connection)
  if (connection.openCalls === 0) await connection.client.then((client) => client.close()).catch(() => {})
}

function openConnection(server: McpServer, target: string): Connection {
  const transport = createTransport(server)
  const forget = () => connections.delete(connection)
  const connection: Connection = {
    server,
    target,
    sessions: new Set(),
    isShared: server.transport === 'sse',
    isHeld: false,
    client: connect(server, transport, forget),
    processId: () => transport.pid,
    openedAt: Date.now(),
    openCalls: 0,
    lastUsed: Date.now(),
  }
  connections.add(connection)
  connection.client.then((client) => {
    if (server.transport !== 'http') return
    connection.isShared = client.transport?.sessionId === undefined
    for (const other of connectionsTo(target)) void takeOverSilent(connection, other).catch(() => {})
  }, forget)
  return connection
}

/** Some home-made servers answer only whoever connected last. The calls of all others would wait for ever. */
async function takeOverSilent(newest: Connection, other: Connection): Promise<void> {
  if (newest.isShared || other === newest) return
  const [client, older] = await Promise.all([newest.client, other.client])
  const answer = older.ping().catch(() => {})
  await client.ping().catch(() => {})
  // It was asked first.
  const isAnswered = answer.then(() => true)
  if (await waitAtMost(isAnswered, SILENCE_MS)) return
  newest.isShared = true
  for (const session of other.sessions) newest.sessions.add(session)
  await older.close()
}

/** A session's first call takes over a connection that no other has used. Tools are listed over any. */
function getConnection(server: McpServer, { session, isListing }: Caller): Connection {
  const target = describeTarget(server)
  const known = connectionsTo(target)
  const connection =
    known.find(({ sessions }) => session !== undefined && sessions.has(session)) ??
    known.find(({ sessions, isShared }) => isListing || isShared || sessions.size === 0) ??
    openConnection(server, target)
  if (session !== undefined && !isListing) connection.sessions.add(session)
  return connection
}

function leaveAlone(connection: Connection, session: string): void {
  if (connection.sessions.delete(session) && connection.sessions.size === 0) void leaveConnection(connection)
}

/** Some servers run only once, such as those that lock their files: then sessions share one. */
function joinOther(own: Connection, session?: string): boolean {
  const other = connectionsTo(own.target).find((known) => known !== own && !known.isHeld)
  if (!other || session === undefined) return false
  leaveAlone(own, session)
  other.sessions.add(session)
  return true
}

async function withConnection<Result>(
  server: McpServer,
  caller: Caller,
  use: (client: Client, connection: Connection) => Promise<Result>,
  triedAt = Infinity,
): Promise<Result> {
  const connection = getConnection(server, caller)
  connection.openCalls++
  let client: Client | undefined
  try {
    client = await connection.client
    return await use(client, connection)
  } catch (error) {
    // The next one may be another session's, and forgotten as well.
    const mayRetry = client
      ? connection.openedAt < triedAt && isSessionForgotten(client, error)
      : joinOther(connection, caller.session)
    if (!mayRetry) throw withoutKeys(error, server)
    if (client) connections.delete(connection)
  } finally {
    connection.openCalls--
    connection.lastUsed = Date.now()
    if (!connections.has(connection)) void leaveConnection(connection)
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
    withConnection(server, { session }, async (client, connection) => {
      if (meant) await requireSameTool(client, meant)
      const result = await callTool(client, toolName, args, { ...rest, timeout })
      connection.isHeld = result.isError === true && HELD_BY_OTHER.test(JSON.stringify(result.content))
      return { result, connection }
    })
  let { result, connection } = await call()
  while (connection.isHeld && joinOther(connection, session)) ({ result, connection } = await call())
  return hideInAnswer(result, server)
}

/** Ends the servers that nobody has used for a while; gives the way to stop looking. */
export function closeIdleServers(): () => void {
  const timer = setInterval(() => {
    for (const connection of connections) {
      const { openCalls, lastUsed, sessions } = connection
      const mayPause = sessions.size > 0 && connections.size <= FEW_CONNECTIONS
      if (openCalls === 0 && Date.now() - lastUsed > (mayPause ? PAUSE_MS : IDLE_MS))
        void leaveConnection(connection)
    }
  }, 60_000)
  timer.unref()
  return () => clearInterval(timer)
}

/** Ends what the settings of a folder had before and no longer name so: its files may still be held. */
export async function endFormerConnections(cwd: string, ofSettings: McpServer[], others: McpServer[] = []) {
  const isFormer = ({ server, target }: Connection) => {
    if (others.some(({ name }) => name === server.name)) return false
    const now = ofSettings.find(({ name }) => name === server.name)
    return now ? now.cwd === server.cwd && describeTarget(now) !== target : server.cwd === cwd
  }
  await Promise.all([...connections].filter(isFormer).map(leaveConnection))
}

/** Ends what only this session has used. */
export function closeSessionServers(session: string): void {
  for (const connection of connections) leaveAlone(connection, session)
}

/** For the engine's end, which waits for no server. */
export function killServers(): void {
  for (const { processId } of connections) {
    const pid = processId()
    if (!pid) continue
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
