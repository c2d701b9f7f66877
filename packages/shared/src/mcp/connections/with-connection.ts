import { errorText, errorTextWithCause } from '@lumet/core/error-text'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { hideInAnswer, hideInError } from '../hide-access-keys'
import {
  httpStatusOf,
  isOnlySessionRefused,
  maySessionBeForgotten,
  type McpToolResult,
} from '../mcp-requests'
import {
  connectionsTo,
  leaveConnection,
  noteCall,
  openConnection,
  type Connection,
  type ToolServer,
} from './connections'
import { explainEnd } from './greet-server'
import { findHeldAtStart, findHeldInCall, type Held } from './held-by-other'

// Each chat has connections of its own, so that a server remembers things for it alone. Some servers run only once, such
// as those that lock their files, or greet only one client: then chats share one. A browser is never shared: one chat
// would read and click on the pages of another.

export interface Caller {
  /** Whose call it is. None, where the server remembers nothing of it. */
  user?: unknown
  /** Wants the tools only, which any connection tells. */
  isListing?: boolean
  /** Wants to know whether the server starts. */
  isTest?: boolean
}

function findConnection(server: ToolServer, { user, isListing, isTest }: Caller): Connection | undefined {
  const all = connectionsTo(server)
  const own = user === undefined ? undefined : all.find(({ users }) => users.has(user))
  if (isTest) return own
  // A user's first call takes over one that no other has used.
  if (!isListing) return own ?? all.find(({ users, isShared }) => isShared || users.size === 0)
  const ready = all.filter(({ isGreeted }) => isGreeted)
  // The newest may be the only one that is still answered.
  return ready.find((known) => known === own) ?? ready.at(-1) ?? own ?? all[0]
}

function getConnection(server: ToolServer, caller: Caller): Connection {
  const { user, isListing } = caller
  const connection = findConnection(server, caller) ?? openConnection(server, user)
  if (user !== undefined && !isListing) connection.users.add(user)
  return connection
}

function joinOther(own: Connection, user: unknown): boolean {
  const other = connectionsTo(own.server).find((known) => known !== own && !known.held)
  if (!other || user === undefined) return false
  if (own.users.delete(user) && own.users.size === 0) void leaveConnection(own)
  other.users.add(user)
  return true
}

/** Whether a former program has ended only now, so that this one may have its files. */
async function waitForFormer(connection: Connection): Promise<boolean> {
  const ending = connection.former.flatMap((former) => former.ending ?? [])
  await Promise.all(ending)
  connection.former = []
  return ending.length > 0
}

/** Longer than a model mostly thinks between two calls. */
const REST_MS = 60_000

const isResting = ({ calls, lastUsed }: Connection): boolean =>
  calls.length === 0 && Date.now() - lastUsed > REST_MS

/** Whether to try again: by this connection or a new one, or by the one that has what this one needs. */
async function obtainHeld(own: Connection, user: unknown): Promise<boolean> {
  if (own.held === 'file' && joinOther(own, user)) return true
  const resting = own.held === 'browser' ? connectionsTo(own.server).filter(isResting) : []
  const others = resting.filter((known) => known !== own)
  await Promise.all(others.map(leaveConnection))
  return others.length > 0 || waitForFormer(own)
}

/** Of a moment, or for want of a right: such a server would greet a second client. */
const NOT_FOR_GOOD = [401, 403, 408, 429, 502, 503, 504]

/** What another connection has, of a server that greeted nobody over this one. */
function findHeldAtGreeting({ transport }: ToolServer, error: unknown): Held | undefined {
  if (transport === 'stdio') return findHeldAtStart(errorText(error))
  // Some at an address greet only one client, until they are started anew.
  const status = httpStatusOf(error)
  return status === undefined || NOT_FOR_GOOD.includes(status) ? undefined : 'file'
}

/** Runs `use` over the caller's connection, and over another one where that has done nothing of it. */
export async function withConnection<Result>(
  server: ToolServer,
  caller: Caller,
  use: (client: Client, connection: Connection) => Promise<Result>,
  triedAt = Infinity,
): Promise<Result> {
  const connection = getConnection(server, caller)
  const noteEnd = noteCall(connection, caller.user)
  let client: Client | undefined
  try {
    client = await connection.client
    const result = await use(client, connection)
    // A list may be that of before.
    if (!caller.isListing) connection.isAnswered = true
    return result
  } catch (error) {
    let mayRetry = false
    if (!client) {
      connection.held = findHeldAtGreeting(server, error)
      mayRetry = await obtainHeld(connection, caller.user)
    } else if (maySessionBeForgotten(client, error)) {
      void leaveConnection(connection)
      // The next one may be another user's, and forgotten as well.
      mayRetry = connection.openedAt < triedAt && isOnlySessionRefused(error)
    }
    if (!mayRetry) throw tellFailure(server, client, error)
  } finally {
    noteEnd()
  }
  return withConnection(server, caller, use, Math.min(triedAt, Date.now()))
}

/** The model reads it, and it is logged. */
function tellFailure(server: ToolServer, client: Client | undefined, error: unknown): unknown {
  const failure = client ? explainEnd(client, error) : error
  if (failure instanceof Error) failure.message = hideInError(errorTextWithCause(failure), server)
  return failure
}

/** Calls a tool, and again where the server has done nothing of it for want of what another one has. */
export async function callServer(
  server: ToolServer,
  user: unknown,
  call: (client: Client) => Promise<McpToolResult>,
): Promise<McpToolResult> {
  for (;;) {
    const { result, connection } = await withConnection(server, { user }, async (client, own) => {
      // It may have got by now what it lacked, and be the one that others need.
      own.held = undefined
      const answer = await call(client)
      own.held = findHeldInCall(answer, server)
      return { result: answer, connection: own }
    })
    if (!connection.held || !(await obtainHeld(connection, user))) return hideInAnswer(result, server)
  }
}
