/*
 * Turns a server's settings into a ToolServer that can be opened later. Nothing is started or
 * contacted until `open` is called, which creates the transport and greets the server over it.
 * `target` is a text made of the settings that matter for the connection, so a change of name,
 * trust or timeout alone leaves it the same.
 */
import { createBoundedFetch } from '@lumet/shared/mcp/bounded-fetch'
import type { ToolServer } from '@lumet/shared/mcp/connections/connections'
import { greetServer } from '@lumet/shared/mcp/connections/greet-server'
import { hideInError } from '@lumet/shared/mcp/hide-access-keys'
import { createSseTransport } from '@lumet/shared/mcp/sse-transport'
import { createStdioTransport } from '@lumet/shared/mcp/stdio-transport'
import { getDefaultEnvironment } from '@modelcontextprotocol/sdk/client/stdio.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { fetchUrl } from '../http-fetch'
import type { McpServer } from './mcp-server'

/** A longer message closes the connection, and with it ends what other sessions do there. */
const LONGEST_MESSAGE = 64 * 1024 * 1024
const PROXY_VARIABLES = /^(https?|no|all)_proxy$/i

const proxyVariables = () =>
  Object.fromEntries(Object.entries(process.env).filter(([name]) => PROXY_VARIABLES.test(name)))

function createTransport(server: McpServer): Transport {
  if (server.openTransport) return server.openTransport()
  if (server.transport === 'stdio') {
    const { command, args, cwd } = server
    if (!command) throw new Error('it has neither a command nor a URL')
    const proxy = proxyVariables() as Record<string, string>
    // Later entries win: a proxy variable in the server's own `env` replaces the engine's of the
    // same name. The SDK's default environment holds only a few basic variables, so the proxy ones
    // must be added.
    const env = { ...getDefaultEnvironment(), ...proxy, ...server.env }
    return createStdioTransport({ command, args, cwd, env }, (text) => process.stderr.write(text))
  }
  // A missing URL becomes an empty text, which the URL constructor rejects with an error.
  const url = new URL(server.url ?? '')
  const options = {
    requestInit: { headers: server.headers },
    fetch: createBoundedFetch(LONGEST_MESSAGE, fetchUrl),
  }
  return server.transport === 'sse'
    ? createSseTransport(url, options)
    : new StreamableHTTPClientTransport(url, options)
}

/** Two servers of the same target may share a connection. */
function describeTarget({ name: _name, trust: _trust, timeout: _timeout, ...target }: McpServer): string {
  // A program keeps to the proxy with which it was started; the next call may be meant to go by another.
  return JSON.stringify(target.transport === 'stdio' ? [target, proxyVariables()] : target)
}

export function toToolServer(server: McpServer): ToolServer {
  const { name, transport, cwd, args, env, headers } = server
  const onError = (error: Error) => console.error(`MCP server ${name}: ${hideInError(error.message, server)}`)
  // Being async, it turns an error thrown by createTransport, such as that for a missing command,
  // into a rejected promise, so callers of `open` handle one kind of failure.
  const greet = async (signal: AbortSignal) =>
    greetServer(createTransport(server), { clientName: 'orvan-code', signal, onError })
  return { name, transport, cwd, args, env, headers, target: describeTarget(server), open: greet }
}
