/*
 * Links a client and a local server in one process over a pair of in-memory transports and checks
 * which arguments get through to a handler. The handler pushes what it receives into `seen`, so
 * the closing assertion shows both how values were read and that the refused calls didn't reach
 * it.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { expect, test } from 'vitest'
import * as z from 'zod'
import { createLocalMcpServer, localTool } from './local-server'

test('a local server lists its tools, and their handlers see checked arguments only', async () => {
  const seen: unknown[] = []
  const fields = { a: z.number(), b: z.number(), unit: z.array(z.string()).optional() }
  const add = localTool('add', 'Adds', fields, async ({ a, b, unit }) => {
    seen.push([a, b, unit])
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
  // Null for the optional `unit` arrives as undefined, and `_note` and `explanation` pass though
  // `add` has no such fields, whereas `description` below is refused.
  const given = { a: 1, b: 2, unit: null, _note: 'x', explanation: 'x' }
  expect(await client.callTool({ name: 'add', arguments: given })).toMatchObject({
    content: [{ text: '3' }],
  })
  // `unit` may be left out, so it goes through `readArgument`, which turns the JSON text into a
  // list.
  await client.callTool({ name: 'add', arguments: { a: 1, b: 2, unit: '["m"]' } })
  // Of a change without other data, these may be what is to be changed.
  for (const wrong of [
    { a: 'x' },
    { a: 1, b: 2, c: 3 },
    { a: 1, b: 2, description: 'x' },
    { a: 1, b: 2, assignee: null },
  ])
    expect(await client.callTool({ name: 'add', arguments: wrong })).toMatchObject({ isError: true })
  expect(seen).toEqual([
    [1, 2, undefined],
    [1, 2, ['m']],
  ])
})
