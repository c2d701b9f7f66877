import { waitAtMost } from '@lumet/core/time-limit'
import { isResting, type Held } from '@lumet/shared/mcp/held-by-other'
import { hideInError } from '@lumet/shared/mcp/hide-access-keys'
import { isOnlySessionRefused, maySessionBeForgotten } from '@lumet/shared/mcp/mcp-requests'
import { getPause, SHORT_PAUSE_MS } from '@lumet/shared/mcp/program-pause'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { connectServer, describeTarget, isGreetingRefused } from './connect-server'
import type { McpServer } from './mcp-server'

/** How much later than the newest connection an older one may answer. */
const SILENCE_MS = 3000

interface Connection {
  server: McpServer
  /** The server as it was named, and the way to it. */
  target: string
  /** Those that have called over it: what the server remembers is theirs alone. */
  sessions: Set<string>
  /** The server remembers nothing of a session, or can't tell them apart. */
  isShared: boolean
  /** What another program has that this one needs. */
  held?: Held
  client: Promise<Client>
  isGreeted: boolean
  /** Of a program that was started. */
  processId: () => number | null | undefined
  openedAt: number
  openCalls: number
  lastUsed: number
  /** Those of the same target that were there before. */
  former: Connection[]
  /** Of one that was left: its program has its files until then. */
  ending?: Promise<void>
}

/** One that is left is no longer among them, and ends with the last call that the server does still answer. */
const connections = new Set<Connection>()

const endingConnections = new Set<Connection>()

interface Caller {
  /** None, where the server remembers nothing that is a session's. */
  session?: string
  isListing?: boolean
}

/** The model reads it, and it is logged. */
function withoutKeys(error: unknown, server: McpServer): unknown {
  if (error instanceof Error) error.message = hideInError(error.message, server)
  return error
}

const connectionsTo = (target: string) => [...connections].filter((known) => known.target === target)

async function leaveConnection(connection: Connection): Promise<void> {
  connections.delete(connection)
  if (connection.openCalls > 0) return
  endingConnections.add(connection)
  const client = await connection.client.catch(() => undefined)
  connection.former = []
  connection.ending = client?.close().catch(() => {})
  await connection.ending
  endingConnections.delete(connection)
}

function openConnection(server: McpServer, target: string): Connection {
  const forget = () => connections.delete(connection)
  const connection: Connection = {
    server,
    target,
    sessions: new Set(),
    isShared: server.transport === 'sse',
    ...connectServer(server, forget),
    isGreeted: false,
    openedAt: Date.now(),
    openCalls: 0,
    lastUsed: Date.now(),
    former: [...connections, ...endingConnections].filter((known) => known.target === target),
  }
  connections.add(connection)
  connection.client.then((client) => {
    connection.isGreeted = true
    if (server.transport !== 'http') return
    connection.isShared = client.transport?.sessionId === undefined
    for (const other of connectionsTo(target)) void takeOverSilent(connection, other).catch(() => {})
  }, forget)
  return connection
}

/** Some home-made servers answer only whoever connected last. The calls of all others would wait for ever. */
async function takeOverSilent(newest: Connection, other: Connection): Promise<void> {
  // A server may answer nothing else while it works on a call.
  if (newest.isShared || other === newest || other.openCalls > 0) return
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

/** A session's first call takes over a connection that no other has used. Tools are listed over any that is ready. */
function getConnection(server: McpServer, { session, isListing }: Caller): Connection {
  const target = describeTarget(server)
  const all = connectionsTo(target)
  // The newest first: it may be the only one that is still answered.
  const ready = isListing ? all.filter(({ isGreeted }) => isGreeted).reverse() : []
  const known = ready.length > 0 ? ready : all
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
  const other = connectionsTo(own.target).find((known) => known !== own && !known.held)
  if (!other || session === undefined) return false
  leaveAlone(own, session)
  other.sessions.add(session)
  return true
}

/** Whether a former program has ended only now, so that this one may have its files. */
async function waitForFormer(connection: Connection): Promise<boolean> {
  const ending = connection.former.flatMap((former) => former.ending ?? [])
  await Promise.all(ending)
  connection.former = []
  return ending.length > 0
}

/** Whether the call can be made now, over this connection or the one that has what this one needs. */
export async function obtainHeld(own: Connection, session?: string): Promise<boolean> {
  if (own.held === 'file' && joinOther(own, session)) return true
  // A browser is never shared: one session would read and click on the pages of another.
  const resting = own.held === 'browser' ? connectionsTo(own.target).filter(isResting) : []
  const others = resting.filter((known) => known !== own)
  await Promise.all(others.map(leaveConnection))
  return others.length > 0 || waitForFormer(own)
}

/** Runs `use` over the caller's connection, and over another one where that has done nothing of it. */
export async function withConnection<Result>(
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
    const isForgotten = client !== undefined && maySessionBeForgotten(client, error)
    if (isForgotten) connections.delete(connection)
    // The next one may be another session's, and forgotten as well.
    const mayRetry = client
      ? connection.openedAt < triedAt && isForgotten && isOnlySessionRefused(error)
      : // An address that fails for a moment is no server that runs only once.
        (server.transport === 'stdio' || isGreetingRefused(error)) &&
        (joinOther(connection, caller.session) || (await waitForFormer(connection)))
    if (!mayRetry) throw withoutKeys(error, server)
  } finally {
    connection.openCalls--
    connection.lastUsed = Date.now()
    if (!connections.has(connection)) void leaveConnection(connection)
  }
  return withConnection(server, caller, use, Math.min(triedAt, Date.now()))
}

/** Ends the servers that nobody has used for a while; gives the way to stop looking. */
export function closeIdleServers(): () => void {
  const timer = setInterval(() => {
    for (const connection of connections) {
      const { openCalls, lastUsed, sessions } = connection
      // Sessions mostly don't say that they are done with a server.
      const pause = sessions.size > 0 ? getPause(connections.size) : SHORT_PAUSE_MS
      if (openCalls === 0 && Date.now() - lastUsed > pause) void leaveConnection(connection)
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

/** Ends the programs that only this session has used. A server at an address may greet no other client after this one. */
export function closeSessionServers(session: string): void {
  for (const connection of connections)
    if (connection.server.transport !== 'http') leaveAlone(connection, session)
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
