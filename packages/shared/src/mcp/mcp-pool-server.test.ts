/*
 * Talks to `McpPoolServer` over real loopback HTTP with the SDK's client, while the pools behind
 * it are small fakes in memory. A call goes from the client through the server's prefixing and
 * `checkCall` to a pool's `callTool`, and comes back as MCP content. Each test stops its server at
 * the end, because running servers share one port, which closes only with the last of them.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { expect, test, vi } from 'vitest'
import { McpPoolServer } from './mcp-pool-server'
import { SERVER_MARK, type PoolToolResult, type ToolPool } from './tool-pool'

/**
 * Names need the `mcp__` prefix: the server cuts it off for the client and puts it back for the
 * pool, so `mcp__crm__wait` is called as `crm__wait`.
 */
function poolOf(names: string[], callTool: ToolPool['callTool']): ToolPool {
  return {
    getProxyToolDefs: () => names.map((name) => ({ name, inputSchema: { type: 'object' } })),
    isProxyTool: (name) => names.includes(name),
    callTool,
  }
}

test('a call ends when the agent is stopped, and when the server is', async () => {
  const begun: unknown[] = []
  const ended: unknown[] = []
  const pool = poolOf(['mcp__crm__wait'], async (_name, { id }, signal) => {
    begun.push(id)
    // Nothing but the signal ends this call, so `ended` shows which calls were aborted, and in
    // what order.
    await new Promise((resolve) => signal!.addEventListener('abort', resolve))
    ended.push(id)
    return { content: '', isError: false }
  })
  const server = new McpPoolServer([pool])
  const client = new Client({ name: 'test', version: '1' })
  await client.connect(new StreamableHTTPClientTransport(new URL(await server.start())))
  const wait = (id: string, signal?: AbortSignal) =>
    client.callTool({ name: 'crm__wait', arguments: { id } }, undefined, { signal }).catch(() => {})
  const stop = new AbortController()
  const running = wait('running')
  const stopped = wait('stopped', stop.signal)
  // An abort before both calls have reached the pool would leave nothing there to end.
  await vi.waitFor(() => expect(begun).toHaveLength(2))
  stop.abort()
  await stopped
  // The client gives up at once, but the server hears of it through a separate request, hence the
  // wait.
  await vi.waitFor(() => expect(ended).toEqual(['stopped']))
  await server.stop()
  // Not polled: when `stop` resolves, the calls that were still running must have ended.
  expect(ended).toEqual(['stopped', 'running'])
  await client.close()
  await running
})

test('the engine sees the tools of all pools on one address, and nobody else does', async () => {
  const picture = { type: 'image' as const, data: 'AAAA', mimeType: 'image/png' }
  const app = poolOf(['mcp__session__look'], async () => ({
    content: 'a picture',
    images: [picture],
    isError: false,
  }))
  const sources = poolOf(
    ['mcp__session__look', 'mcp__crm__find__one'],
    async (name, args): Promise<PoolToolResult> => ({
      content: JSON.stringify({ name, args }),
      isError: 'wrong' in args,
    }),
  )
  const server = new McpPoolServer([app, sources])
  const url = await server.start()
  // The key belongs to the instance and the port is shared, so starting twice changes nothing.
  expect(await server.start()).toBe(url)

  const clients = await Promise.all(
    [1, 2].map(async () => {
      const client = new Client({ name: 'test', version: '1' })
      await client.connect(new StreamableHTTPClientTransport(new URL(url)))
      return client
    }),
  )
  // Both pools have `mcp__session__look`. It is listed once, in its first place, and the call
  // below gets the picture of the first pool.
  expect((await clients[0]!.listTools()).tools.map(({ name }) => name)).toEqual([
    'session__look',
    'crm__find__one',
  ])
  const call = (client: Client, args: Record<string, unknown>) =>
    client.callTool({ name: 'crm__find__one', arguments: args })
  const [first, second] = await Promise.all([call(clients[0]!, { id: 1 }), call(clients[1]!, { wrong: 1 })])
  expect(first).toEqual({
    content: [{ type: 'text', text: '{"name":"mcp__crm__find__one","args":{"id":1}}' }],
  })
  expect(second).toMatchObject({ isError: true })
  expect(await clients[0]!.callTool({ name: 'session__look' })).toEqual({
    content: [{ type: 'text', text: 'a picture' }, picture],
  })
  // An unknown tool is an answer that the agent can read, not a protocol error.
  expect(await clients[0]!.callTool({ name: 'gone__x' })).toEqual({
    content: [{ type: 'text', text: 'Unknown MCP proxy tool: mcp__gone__x' }],
    isError: true,
  })

  // Looked up at each call, so it takes effect on a running server. It gets the full name, and its
  // text replaces the pool's answer.
  server.checkCall = async (name, { id }) => (id === 1 ? `${name} may not` : undefined)
  expect(await call(clients[0]!, { id: 1 })).toEqual({
    content: [{ type: 'text', text: 'mcp__crm__find__one may not' }],
    isError: true,
  })

  const post = (path: string, headers = {}) =>
    fetch(new URL(path, url), { method: 'POST', headers }).then(({ status }) => status)
  const { origin, search } = new URL(url)
  // `/mcp/` is another path and `//` no valid address, so both give 404; `/mcp` without a key
  // gives 403. The last request has the right key and is refused for its origin alone.
  const others = ['/mcp/', `${origin}//`, '/mcp'].map((path) => post(path))
  expect(await Promise.all([...others, post(`/mcp${search}`, { origin: 'http://evil' })])).toEqual([
    404, 404, 403, 403,
  ])
  await Promise.all(clients.map((client) => client.close()))
  await server.stop()
  // With the last server stopped, the shared port is closed, and `fetch` finds nobody.
  await expect(post('/mcp')).rejects.toThrow()
})

test('a call that was meant for the source’s former server is not sent to the new one', async () => {
  const callTool = vi.fn(async () => ({ content: 'done', isError: false }))
  let address = 'test'
  const inputSchema = { type: 'object' as const }
  // Reads `address` anew each time, so the tool's mark changes with it, as when a source is
  // pointed at another server.
  const getProxyToolDefs = vi.fn<ToolPool['getProxyToolDefs']>(() => [
    { name: 'mcp__crm__drop', inputSchema, _meta: { [SERVER_MARK]: address } },
  ])
  const server = new McpPoolServer([{ ...poolOf(['mcp__crm__drop'], callTool), getProxyToolDefs }])
  const client = new Client({ name: 'test', version: '1' })
  await client.connect(new StreamableHTTPClientTransport(new URL(await server.start())))
  // Keeps the mark `test` for all three calls, whatever `address` becomes.
  const call = { name: 'crm__drop', _meta: { [SERVER_MARK]: address } }
  expect(await client.callTool(call)).not.toHaveProperty('isError')
  // While the user is asked.
  server.checkCall = async () => void (address = 'production')
  expect(await client.callTool(call)).toMatchObject({ isError: true })
  // Only the first call has got through: at the second, the mark `test` met `production` after the
  // check.
  expect(callTool).toHaveBeenCalledOnce()
  // Switched off or connected anew, it has not moved.
  getProxyToolDefs.mockReturnValue([])
  // Without a listed tool there is no mark to compare, and `isProxyTool` still knows the name, so
  // the call reaches the pool.
  expect(await client.callTool(call)).not.toHaveProperty('isError')
  await client.close()
  await server.stop()
})
