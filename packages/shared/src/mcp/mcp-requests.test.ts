import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { CallToolRequestSchema } from '@modelcontextprotocol/sdk/types.js'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { callTool } from './mcp-requests'

test('a call that gets on may take longer than one that is silent', async () => {
  const server = new Server({ name: 'slow', version: '1' }, { capabilities: { tools: {} } })
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { sendNotification }) => {
    const { progressToken = '' } = params._meta ?? {}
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
