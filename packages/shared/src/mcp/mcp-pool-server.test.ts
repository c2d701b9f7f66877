import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { expect, test } from 'vitest'
import { McpPoolServer } from './mcp-pool-server'

test('the engine sees the tools of all sources on one address, and nobody else does', async () => {
  const server = new McpPoolServer({
    getProxyToolDefs: () => [{ name: 'mcp__crm__find__one', inputSchema: { type: 'object' } }],
    callTool: async (name, args) => ({ content: JSON.stringify({ name, args }), isError: 'wrong' in args }),
  })
  const url = await server.start()
  expect(await server.start()).toBe(url)

  const clients = await Promise.all(
    [1, 2].map(async () => {
      const client = new Client({ name: 'test', version: '1' })
      await client.connect(new StreamableHTTPClientTransport(new URL(url)))
      return client
    }),
  )
  expect((await clients[0]!.listTools()).tools).toEqual([
    { name: 'crm__find__one', inputSchema: { type: 'object' } },
  ])
  const call = (client: Client, args: Record<string, unknown>) =>
    client.callTool({ name: 'crm__find__one', arguments: args })
  const [first, second] = await Promise.all([call(clients[0]!, { id: 1 }), call(clients[1]!, { wrong: 1 })])
  expect(first).toEqual({
    content: [{ type: 'text', text: '{"name":"mcp__crm__find__one","args":{"id":1}}' }],
  })
  expect(second).toMatchObject({ isError: true })

  const post = (path: string, headers = {}) =>
    fetch(new URL(path, url), { method: 'POST', headers }).then(({ status }) => status)
  expect([await post('/mcp/'), await post('/mcp?x', { origin: 'http://evil' })]).toEqual([404, 403])
  await Promise.all(clients.map((client) => client.close()))
  await server.stop()
  await expect(post('/mcp')).rejects.toThrow()
})
