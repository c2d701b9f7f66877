/*
 * Checks `callTool` against servers in this process, over linked in-memory transports. One test
 * uses a real `Server` to see how progress bears on the time limit. The other answers by hand, so
 * that malformed results reach the client just as they are written.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { CallToolRequestSchema, LATEST_PROTOCOL_VERSION } from '@modelcontextprotocol/sdk/types.js'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { callTool } from './mcp-requests'

test('a call that gets on may take longer than one that is silent', async () => {
  const server = new Server({ name: 'slow', version: '1' }, { capabilities: { tools: {} } })
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { sendNotification }) => {
    const { progressToken = '' } = params._meta ?? {}
    // Six waits of 100 ms take about 600 ms, more than the 400 ms that both calls allow. Each
    // progress note starts the 400 ms anew, so `talks` gets its result and `silent` does not.
    for (let progress = 1; progress <= 6; progress++) {
      await sleep(100)
      if (params.name === 'talks')
        await sendNotification({ method: 'notifications/progress', params: { progressToken, progress } })
    }
    return { content: [] }
  })
  const [here, there] = InMemoryTransport.createLinkedPair()
  await server.connect(there)
  const client = new Client({ name: 'test', version: '1' })
  await client.connect(here)
  expect(await callTool(client, 'talks', {}, { timeout: 400 })).toEqual({ content: [] })
  await expect(callTool(client, 'silent', {}, { timeout: 400 })).rejects.toThrow('timed out')
})

test('what a server has done counts as done, however badly it writes its result', async () => {
  const content = [
    { type: 'text', text: 'Created', annotations: null },
    { type: 'text' },
    { type: 'text', text: { id: 7 } },
    { type: 'chart', points: 3 },
    { type: 'image', data: 'AAAA' },
  ]
  const greeting = {
    protocolVersion: LATEST_PROTOCOL_VERSION,
    capabilities: { tools: {} },
    serverInfo: { name: 'careless', version: '1' },
  }
  // Handed out in the order of the requests: the greeting, then one for each call.
  const results = [greeting, { content, structuredContent: null, isError: null }, { content: 'Created' }]
  const [here, there] = InMemoryTransport.createLinkedPair()
  there.onmessage = (message) => {
    // A notification has no id and must not use up a result.
    if ('id' in message) void there.send({ jsonrpc: '2.0', id: message.id!, result: results.shift()! })
  }
  const client = new Client({ name: 'test', version: '1' })
  await client.connect(here)
  // One for each block above, in the same order: a missing text becomes an empty one, and an
  // unknown type is kept whole as JSON.
  const said = ['Created', '', '{"id":7}', '{"type":"chart","points":3}', "An image that can't be read"]
  const texts = said.map((text) => ({ type: 'text', text }))
  expect(await callTool(client, 'create', {}, { timeout: 400 })).toEqual({ content: texts })
  expect(await callTool(client, 'plain', {}, { timeout: 400 })).toEqual({ content: texts.slice(0, 1) })
})
