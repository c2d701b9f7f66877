import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { expect, test } from 'vitest'
import * as z from 'zod'
import { createLocalMcpServer, localTool } from './local-server'

test('a local server lists its tools, and their handlers see checked arguments only', async () => {
  const seen: unknown[] = []
  const add = localTool('add', 'Adds', { a: z.number(), b: z.number() }, async ({ a, b }) => {
    seen.push([a, b])
    return { content: [{ type: 'text', text: String(a + b) }] }
  })
  const look = localTool('look', 'Looks', {}, async () => ({ content: [] }), {
    annotations: { readOnlyHint: true },
  })
  const [here, there] = InMemoryTransport.createLinkedPair()
  await createLocalMcpServer({ name: 'test', version: '1.0.0', tools: [add, look] }).connect(there)
  const client = new Client({ name: 'test', version: '1' })
  await client.connect(here)

  const { tools } = await client.listTools()
  expect(tools.map(({ name, annotations }) => [name, annotations])).toEqual([
    ['add', undefined],
    ['look', { readOnlyHint: true }],
  ])
  expect(await client.callTool({ name: 'add', arguments: { a: 1, b: 2, _note: 'x' } })).toMatchObject({
    content: [{ text: '3' }],
  })
  for (const wrong of [{ a: 'x' }, { a: 1, b: 2, c: 3 }])
    expect(await client.callTool({ name: 'add', arguments: wrong })).toMatchObject({ isError: true })
  expect(seen).toEqual([[1, 2]])
})
