/*
 * Joins two peers by a pair of streams in memory, so that calls, answers and notifications pass
 * through the real splitting into lines. Writing to `toClient` directly, or ending it, plays a
 * server that sends odd pieces or goes away.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { JsonRpcError, openJsonRpcPeer, type JsonRpcPeerOptions } from './json-rpc-peer'

/**
 * What one side writes is what the other reads. The given options are spread last.
 */
function connect(client: Partial<JsonRpcPeerOptions>, server: Partial<JsonRpcPeerOptions>) {
  // Tiny buffers and single bytes: every line and every character arrives in pieces.
  const toServer = new PassThrough({ highWaterMark: 1 })
  const toClient = new PassThrough({ highWaterMark: 1 })
  return {
    toClient,
    client: openJsonRpcPeer({ input: toClient, output: toServer, ...client }),
    server: openJsonRpcPeer({ input: toServer, output: toClient, ...server }),
  }
}

test('both sides call each other while calls are open, and errors keep code and data', async () => {
  const { client, server } = connect(
    { handlers: { name: () => 'Ada' } },
    {
      handlers: {
        // The server calls back before it has answered. Both open calls have the id 1, as each
        // side counts its own; a message with a method is a call, one without is an answer.
        greet: async ({ word }) => `${word as string} ${await server.request<string>('name')}`,
        refuse: () => {
          throw new JsonRpcError(7, 'No', { details: 'closed today' })
        },
      },
    },
  )
  // `JSON.stringify` leaves U+2028 as it is, and it must not end the line.
  expect(await client.request('greet', { word: 'Grüße,\u2028' })).toBe('Grüße,\u2028 Ada')
  await expect(client.request('refuse')).rejects.toMatchObject({
    code: 7,
    message: 'No',
    data: { details: 'closed today' },
  })
  // Every object inherits a `toString`, which must not pass for a handler.
  await expect(client.request('toString')).rejects.toMatchObject({ code: -32601 })
})

test('messages arrive whole and in order, whatever the pieces and whatever stands between them', async () => {
  const seen: unknown[] = []
  const problems: string[] = []
  const { client, server, toClient } = connect(
    { handlers: { step: ({ n }) => void seen.push(n) }, onProblem: (text) => problems.push(text) },
    { handlers: { run: () => 'done' } },
  )
  // Not awaited, so that the messages queue up; the growing text of two-byte characters shifts
  // where they are cut.
  for (let n = 0; n < 500; n++) void server.notify('step', { n, text: 'é'.repeat(n) })
  toClient.write(Buffer.from('a stray line\n'))
  const split = Buffer.from('{"jsonrpc":"2.0","method":"step","params":{"n":"ü"}}\n')
  // Cuts the two bytes of "ü" apart, which the stream's decoder has to join again.
  for (const byte of split) toClient.write(Buffer.from([byte]))
  // The answer queues behind all that was written before, so those steps have been handled once it
  // is here.
  expect(await client.request('run')).toBe('done')
  // Without the end of its line.
  toClient.end('{"jsonrpc":"2.0","method":"step","params":{"n":"last"}}')
  // The last line is still read, as it ends with a brace, and only then does the connection count
  // as closed.
  await client.closed
  expect(seen).toEqual([...Array(500).keys(), 'ü', 'last'])
  expect(problems).toHaveLength(1)
})

test('open calls fail when the other side goes away, and so do later ones', async () => {
  // This handler never answers, so only the end of the connection can settle the call.
  const { client, toClient } = connect({}, { handlers: { wait: () => new Promise(() => {}) } })
  const call = client.request('wait')
  toClient.end()
  await expect(call).rejects.toThrow('closed')
  await client.closed
  // Refused at once, as no answer could come any more.
  await expect(client.request('wait')).rejects.toThrow('closed')
})
