import { waitAtMost } from '@lumet/core/time-limit'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { ServerAccess } from '../hide-access-keys'
import { hasSession } from '../mcp-requests'
import type { Held } from './held-by-other'

/** A server and the way to it. */
export interface ToolServer extends ServerAccess {
  /** The same for two that may share a connection. */
  target: unknown
  transport: 'stdio' | 'http' | 'sse' | 'client' | 'memory'
  name?: string
  cwd?: string
  args?: string[]
  /** Greets it. The signal comes when nobody waits for that any more. */
  open: (signal: AbortSignal) => Promise<Client>
}

export interface Connection {
  server: ToolServer
  /** For whom it was opened. */
  opener: unknown
  /** Those who have called over it: what the server remembers is theirs alone. */
  users: Set<unknown>
  /** The server remembers nothing of a user, or can't tell them apart. */
  isShared: boolean
  /** What another one has that this one needs. */
  held?: Held
  client: Promise<Client>
  isGreeted: boolean
  /** Whether the server has answered over it since another one was about to connect. */
  isAnswered?: boolean
  /** Another has connected since, while this one was in use. */
  mayBeSilent?: boolean
  openedAt: number
  /** Those that run, with whose they are. */
  calls: { user: unknown }[]
  lastUsed: number
  /** Those of the same target that were there before. */
  former: Connection[]
  /** Stops its greeting. */
  stop: AbortController
  /** Of one that was left: its program has its files until then. */
  ending?: Promise<void>
}

/** How much later than the newest connection an older one may answer. */
const SILENCE_MS = 3000
/** The same for one that is asked before a new one opens, for which somebody waits. */
const SHORT_SILENCE_MS = 1000

/** How long a server is kept that nobody asks. */
const SHORT_PAUSE_MS = 10 * 60_000
/** The same for one that may remember something for a chat, such as an open page: that ends with it. */
const LONG_PAUSE_MS = 60 * 60_000
/** But every chat that was used has its own, which take memory. */
const FEW = 20

/** One that is left is no longer among them, and ends with the last call that the server does still answer. */
const connections = new Set<Connection>()

const endingConnections = new Set<Connection>()

/** The oldest first. */
export const connectionsTo = ({ target }: ToolServer): Connection[] =>
  [...connections].filter((known) => known.server.target === target)

export function openConnection(server: ToolServer, opener: unknown): Connection {
  const stop = new AbortController()
  const others = isAtAddress(server) ? connectionsTo(server) : []
  const open = async () => {
    await Promise.all(others.map(noteAnswer))
    return server.open(stop.signal)
  }
  const connection: Connection = {
    server,
    opener,
    users: new Set(),
    isShared: false,
    client: open(),
    isGreeted: false,
    openedAt: Date.now(),
    calls: [],
    lastUsed: Date.now(),
    former: [...connections, ...endingConnections].filter((known) => known.server.target === server.target),
    stop,
  }
  connections.add(connection)
  endWhenIdle(connection)
  const forget = () => connections.delete(connection)
  connection.client.then((client) => {
    const { onclose } = client
    client.onclose = () => {
      forget()
      onclose?.()
    }
    connection.isGreeted = true
    if (!isAtAddress(server)) return
    connection.isShared = !hasSession(client)
    for (const other of connectionsTo(server)) void leaveSilent(other).catch(() => {})
  }, forget)
  return connection
}

const isAtAddress = ({ transport }: ToolServer): boolean => transport === 'http' || transport === 'sse'

async function noteAnswer(connection: Connection): Promise<void> {
  connection.isAnswered = false
  if (!connection.isGreeted || connection.calls.length > 0) return
  const client = await connection.client
  const answer = client.ping().then(() => void (connection.isAnswered = true))
  await waitAtMost(answer, SHORT_SILENCE_MS).catch(() => {})
}

/** Some home-made servers answer only whoever connected last. The calls of all others would wait for ever. */
async function leaveSilent(connection: Connection): Promise<void> {
  const newest = connectionsTo(connection.server).findLast(({ isGreeted }) => isGreeted)
  // A server may answer nothing else while it works on a call.
  connection.mayBeSilent = connection.calls.length > 0
  if (!newest || newest.isShared || newest === connection || connection.mayBeSilent) return
  const [client, older] = await Promise.all([newest.client, connection.client])
  const answer = older.ping().catch(() => {})
  await client.ping().catch(() => {})
  // It was asked first.
  const isHeard = answer.then(() => true)
  if (await waitAtMost(isHeard, SILENCE_MS)) return
  // One that was silent before has lost its line, as in a computer's sleep: whoever used it gets a new one of their own,
  // and does not go on with what another has set.
  if (connection.isAnswered) {
    newest.isShared = true
    for (const user of connection.users) newest.users.add(user)
  }
  await older.close()
}

/** Gives the way to say that the call has ended. */
export function noteCall(connection: Connection, user: unknown): () => void {
  const call = { user }
  connection.calls.push(call)
  return () => {
    connection.calls = connection.calls.filter((open) => open !== call)
    connection.lastUsed = Date.now()
    if (!connections.has(connection)) void leaveConnection(connection)
    else if (connection.mayBeSilent) void leaveSilent(connection).catch(() => {})
  }
}

/** For a new one. Calls that the server does still answer over this one are not made again. */
export async function leaveConnection(connection: Connection): Promise<void> {
  connections.delete(connection)
  if (connection.calls.length > 0) return
  endingConnections.add(connection)
  connection.former = []
  connection.ending ??= closeClient(connection)
  await connection.ending
  endingConnections.delete(connection)
}

async function closeClient({ stop, client }: Connection): Promise<void> {
  stop.abort()
  const greeted = await client.catch(() => undefined)
  if (!greeted) return
  // Whoever listens there wants to know that the server has ended by itself.
  greeted.onclose = undefined
  await greeted.close().catch(() => {})
}

/** Chats mostly don't say that they are done with a server. */
function endWhenIdle(connection: Connection): void {
  const timer = setInterval(() => {
    const { calls, lastUsed, users } = connection
    const pause = users.size > 0 && connections.size <= FEW ? LONG_PAUSE_MS : SHORT_PAUSE_MS
    if (calls.length === 0 && Date.now() - lastUsed > pause) void leaveConnection(connection)
    if (!connections.has(connection)) clearInterval(timer)
  }, 60_000).unref()
}

/** Ends what some settings no longer name: its files may still be held. */
export async function endConnections(isFormer: (server: ToolServer) => boolean): Promise<void> {
  await Promise.all([...connections].filter(({ server }) => isFormer(server)).map(leaveConnection))
}

/** Ends the servers that only this user has used, whatever they do for it. */
export async function leaveServers(user: unknown): Promise<void> {
  const leave = async (connection: Connection) => {
    const { server, opener, users } = connection
    // One at an address may greet no other client after its only one.
    if (server.transport === 'http' && connectionsTo(server).length === 1) return
    const isIts = users.size === 0 ? opener === user : users.delete(user) && users.size === 0
    if (!isIts) return
    connection.calls = connection.calls.filter((call) => call.user !== user)
    await leaveConnection(connection)
  }
  await Promise.all([...connections].map(leave))
}
