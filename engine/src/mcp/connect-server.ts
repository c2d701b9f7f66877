import { errorText } from '@lumet/core/error-text'
import { createBoundedFetch } from '@lumet/shared/mcp/bounded-fetch'
import { hideInError } from '@lumet/shared/mcp/hide-access-keys'
import { httpStatusOf } from '@lumet/shared/mcp/mcp-requests'
import { createSseTransport } from '@lumet/shared/mcp/sse-transport'
import { createStdioTransport } from '@lumet/shared/mcp/stdio-transport'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { getDefaultEnvironment } from '@modelcontextprotocol/sdk/client/stdio.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { randomInt } from 'node:crypto'
import { fetchUrl } from '../http-fetch'
import type { McpServer } from './mcp-server'

const CONNECT_TIMEOUT_MS = 60_000
/** A longer message closes the connection, and with it ends what other sessions do there. */
const LONGEST_MESSAGE = 64 * 1024 * 1024
const PROXY_VARIABLES = /^(https?|no|all)_proxy$/i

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

/** Not the one that caused it: callers must not take it for a call that the server has got. */
class GreetingError extends Error {
  readonly status: number | undefined

  constructor(cause: unknown) {
    super(errorText(cause))
    this.status = httpStatusOf(cause)
  }
}

const OF_A_MOMENT = [408, 429, 502, 503, 504]

/** Some servers at an address greet only one client, until they are started anew. */
export const isGreetingRefused = (error: unknown): boolean =>
  error instanceof GreetingError && error.status !== undefined && !OF_A_MOMENT.includes(error.status)

async function greet(server: McpServer, transport: Transport, onClose: () => void): Promise<Client> {
  const client = new Client({ name: 'orvan-code', version: '1.0.0' })
  // Some servers mix up the answers to requests of several connections that have the same number.
  Object.assign(client, { _requestMessageId: randomInt(2 ** 30) })
  client.onclose = onClose
  client.onerror = (error) =>
    console.error(`MCP server ${server.name}: ${hideInError(error.message, server)}`)
  try {
    await client.connect(transport, { timeout: CONNECT_TIMEOUT_MS })
    return client
  } catch (error) {
    await client.close().catch(() => {})
    throw new GreetingError(error)
  }
}

/** Fails at once where there is no way to the server. */
export function connectServer(server: McpServer, onClose: () => void) {
  const transport = createTransport(server)
  return {
    client: greet(server, transport, onClose),
    /** Of a program that was started. */
    processId: () => transport.pid,
  }
}

/** Two servers of the same target may share a connection. */
export function describeTarget({
  name: _name,
  trust: _trust,
  timeout: _timeout,
  ...target
}: McpServer): string {
  // A program keeps to the proxy with which it was started; the next call may be meant to go by another.
  return JSON.stringify(target.transport === 'stdio' ? [target, proxyVariables()] : target)
}
