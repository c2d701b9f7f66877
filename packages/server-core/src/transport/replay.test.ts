/*
 * Puts a TCP relay between clients and server so that connections can be broken midway, then
 * checks that events are replayed and that repeated calls do not make things twice. `join`
 * connects a client through the relay and records its events and reconnect notices; `cut` destroys
 * the relay's sockets, after which the clients come back by themselves. Each test gets a fresh
 * server and relay, while the lists of sockets and clients are shared and must be emptied in
 * between. The last test calls `makeOnce` directly, without a connection.
 */
import { connect as connectSocket, createServer, type Server, type Socket } from 'node:net'
import { once } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { handshake, openRawPeer } from './fixtures/raw-peer'
import { makeOnce } from './make-once'
import { createNodeRpcClient } from './node-rpc-client'
import type { WsRpcClient, WsRpcClientOptions } from './rpc-client'
import { WsRpcServer } from './rpc-server'

const TICK = { channel: 'tick' }

let server: WsRpcServer
let line: Server
const sockets = new Set<Socket>()
const clients: WsRpcClient[] = []

/** Breaks every connection in the middle of whatever it carries. */
const cut = () => sockets.forEach((socket) => socket.destroy())

beforeEach(async () => {
  server = new WsRpcServer()
  await server.listen()
  line = createServer((near) => {
    const far = connectSocket(server.port, '127.0.0.1')
    for (const socket of [near, far]) {
      sockets.add(socket)
      // A socket error without a listener would be thrown and end the test run.
      socket.on('error', () => {})
      socket.on('close', () => {
        sockets.delete(socket)
        // `pipe` does not pass on a destroyed socket, so each side takes the other down. Otherwise
        // only one end would notice the cut.
        near.destroy()
        far.destroy()
      })
    }
    near.pipe(far).pipe(near)
  }).listen(0, '127.0.0.1')
  await once(line, 'listening')
})
afterEach(() => {
  // `splice(0)` empties the shared list while handing out its clients. They go before the relay
  // closes, since clients left alive would keep trying to reconnect.
  for (const client of clients.splice(0)) client.destroy()
  server.close()
  line.close()
})

async function join(options: WsRpcClientOptions = {}) {
  const { port } = line.address() as { port: number }
  // A short delay keeps reconnects quick. Tests that need a client to stay away for a while pass a
  // longer one, which wins because `options` is spread last.
  const client = createNodeRpcClient(`ws://127.0.0.1:${port}`, { maxReconnectDelay: 10, ...options })
  clients.push(client)
  const seen: unknown[] = []
  const returns: unknown[] = []
  // Both listeners are attached before `connect`, so nothing that arrives early is missed.
  client.on('tick', (value) => seen.push(value))
  client.on('__transport:reconnected', (isStale) => returns.push(isStale))
  client.connect()
  await vi.waitFor(() => expect(client.isConnected).toBe(true))
  return { client, seen, returns }
}

const numbers = (count: number) => Array.from({ length: count }, (_, i) => i)

test('pushes arrive once and in order, however often the line breaks', async () => {
  const { seen, returns } = await join()
  for (const i of numbers(400)) {
    server.push(TICK, { to: 'all' }, i)
    // Cuts at 30, 90, 150 and so on up to 390, seven times in all.
    if (i % 60 === 30) cut()
    // Gives the sockets a turn after every tenth push. Without it the loop would push all 400
    // before any data moved.
    if (i % 10 === 0) await pause(1)
  }
  await vi.waitFor(() => expect(seen).toHaveLength(400))
  expect(seen).toEqual(numbers(400))
  expect(returns.length).toBeGreaterThan(0)
  // `true` would mean that events were lost; here every gap must be filled from the buffer.
  expect(returns).not.toContain(true)
})

test('beyond what the server keeps there is one notice, and then it goes on', async () => {
  const { client, seen, returns } = await join({ maxReconnectDelay: 300 })
  server.push(TICK, { to: 'all' }, 'before')
  await vi.waitFor(() => expect(seen).toEqual(['before']))
  cut()
  // The pushes below must find the client away, so the server has to notice the cut first.
  await vi.waitFor(() => expect(server.getConnectedClientCount()).toBe(0))
  // 510 must exceed EVENT_BUFFER_MAX_SIZE by enough to evict events that the client has not seen.
  // `missedEvents` then finds a gap and returns undefined rather than a part of them.
  for (const i of numbers(510)) server.push(TICK, { to: 'all' }, i)
  await vi.waitFor(() => expect(client.isConnected).toBe(true))
  server.push(TICK, { to: 'all' }, 'after')
  await vi.waitFor(() => expect(seen).toEqual(['before', 'after']))
  expect(returns).toEqual([true])

  // What was skipped is not missed a second time.
  cut()
  await vi.waitFor(() => expect(returns).toEqual([true, false]))
  expect(seen).toEqual(['before', 'after'])
})

test('a push reaches the clients that it names, also those that are away', async () => {
  const [a, b] = await Promise.all(
    ['a', 'b'].map((workspaceId) => join({ workspaceId, maxReconnectDelay: 300 })),
  )
  cut()
  await vi.waitFor(() => expect(server.getConnectedClientCount()).toBe(0))
  server.push(TICK, { to: 'workspace', workspaceId: 'a' }, 'for a')
  server.push(TICK, { to: 'workspace', workspaceId: 'b' }, 'for b')
  // A push to an unknown client must neither throw nor reach anyone else.
  server.push(TICK, { to: 'client', clientId: 'nobody' }, 'for nobody')
  await vi.waitFor(() => expect([a!.seen, b!.seen]).toEqual([['for a'], ['for b']]))
})

test('another window cannot take over the events of one that is away', async () => {
  server.handle('id', ({ clientId }) => clientId)
  const { client } = await join({ webContentsId: 1 })
  const clientId = await client.invoke('id')
  // This client never comes back, but the server retains its events for a while, which is what the
  // raw peers below try to claim.
  client.destroy()
  await vi.waitFor(() => expect(server.getConnectedClientCount()).toBe(0))
  server.push(TICK, { to: 'all' }, 'private')
  const resume = async (webContentsId: number) => {
    // `lastSeq: 0` asks for everything from the first event on.
    const fields = { webContentsId, reconnectClientId: clientId, lastSeq: 0 }
    const { socket, received } = await openRawPeer(server.port, handshake(fields))
    await vi.waitFor(() => expect(received.length).toBeGreaterThan(0))
    socket.terminate()
    return received
  }
  // The wrong window goes first: it gets a plain handshake answer without the event, and its
  // attempt must not use up what the right window resumes afterwards.
  expect((await resume(2)).map((envelope) => [envelope.type, envelope.reconnected])).toEqual([
    ['handshake_ack', undefined],
  ])
  expect(await resume(1)).toMatchObject([
    { clientId, reconnected: true },
    { args: ['private'], seq: 1 },
  ])
})

test('what a cut line left without an answer is made once, though the user asks again', async () => {
  const made: string[] = []
  const make = async (_ctx: unknown, name: string) => {
    made.push(name)
    // Keeps the answer back long enough for the cut to come while the handler is still running.
    await pause(50)
    if (name === 'broken') throw new Error('No room')
    return `${name} ${made.length}`
  }
  server.handle('make', makeOnce(make))
  const { client } = await join()
  for (const name of ['copy', 'broken']) {
    const lost = client.invoke('make', name)
    await vi.waitFor(() => expect(made.at(-1)).toBe(name))
    cut()
    await expect(lost).rejects.toThrow('Connection lost')
    // Outlasts the handler's 50 ms, so that 'broken' has failed and been forgotten before it is
    // asked for again.
    await pause(100)
    await vi.waitFor(() => expect(client.isConnected).toBe(true))
  }
  // This call gets the answer kept from the lost one, so the handler does not run. The next does
  // run, as the third entry in `made` after 'copy' and 'broken', hence 'copy 3'.
  expect(await client.invoke('make', 'copy')).toBe('copy 1')
  // The next one is meant as another, and what failed is tried again.
  expect(await client.invoke('make', 'copy')).toBe('copy 3')
  await expect(client.invoke('make', 'broken')).rejects.toThrow('No room')
  expect(made).toEqual(['copy', 'broken', 'copy', 'broken'])
})

test('what was deleted or used since a cut line is made anew', async () => {
  const made = vi.fn(() => `chat ${made.mock.calls.length}`)
  const used = new Set(['chat 1'])
  const make = makeOnce(made, (chat) => !used.has(chat))
  const ctx = { clientId: 'a', workspaceId: null, webContentsId: null, requestId: 'r' }
  // All three calls carry the same request id. The first makes 'chat 1'; the second finds it used
  // and makes 'chat 2', which replaces the kept answer; the third gets that one.
  expect([await make(ctx), await make(ctx), await make(ctx)]).toEqual(['chat 1', 'chat 2', 'chat 2'])
})
