/*
 * Sends malformed, oversized or unauthenticated frames over raw connections to one server and
 * checks the code with which each connection ends. An ordinary client stays connected meanwhile,
 * and its echo after each refusal shows that the server still answers others. The tests share the
 * server and its three places, so the last one waits for earlier connections to go before it fills
 * them.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { handshake, openRawPeer } from './fixtures/raw-peer'
import { createNodeRpcClient } from './node-rpc-client'
import { WsRpcServer } from './rpc-server'

const server = new WsRpcServer({
  maxClients: 3,
  requireAuth: true,
  validateToken: (token) => token === 'right',
})
let bystander: ReturnType<typeof createNodeRpcClient>

beforeAll(async () => {
  server.handle('echo', (_ctx, value: unknown) => value)
  await server.listen()
  bystander = createNodeRpcClient(`ws://127.0.0.1:${server.port}`, { token: 'right' })
  // Returns only once the connection is admitted, so this client holds one of the three places
  // before the first test starts.
  await bystander.invoke('echo')
})
afterAll(() => {
  bystander.destroy()
  server.close()
})

const deep = '['.repeat(100_000) + ']'.repeat(100_000)
/**
 * 7,000,001 empty objects in about 21 MB of text: small to send, but each becomes a value of its
 * own when parsed. The last `{}` stands apart so that no comma trails.
 */
const empties = `[${'{},'.repeat(7_000_000)}{}]`
const admitted = handshake({ token: 'right' })

// Each row gives a name, the frames in the order they are sent, the expected close code and, where
// one is due, the error message. 1006 is what a socket reports when the connection ended without a
// closing frame.
test.each<[string, (string | object)[], number, string?]>([
  ['no JSON', ['hello'], 4002],
  ['a call before the handshake', [{ id: '1', type: 'request', channel: 'echo' }], 4003],
  [
    'no version',
    [handshake({ protocolVersion: undefined })],
    4004,
    'Missing protocolVersion. Server protocol 1.0',
  ],
  ['another version', [handshake({ protocolVersion: '2.0' })], 4004, 'Server protocol 1.0, client 2.0'],
  ['no token', [handshake()], 4005, 'Token required'],
  ['a token that is no text', [handshake({ token: { right: true } })], 4005, 'Invalid token'],
  ['a handshake without end', [`"${'x'.repeat(2_000_000)}`], 1006],
  [
    'millions of empty values',
    [admitted, `{"id":"1","type":"request","channel":"echo","args":${empties}}`],
    1009,
  ],
  ['a value without bottom', [admitted, `{"id":"1","type":"request","channel":"echo","args":${deep}}`], 4002],
])('%s ends the connection', async (_name, frames, code, message) => {
  const { received, closed } = await openRawPeer(server.port, ...frames)
  expect(await closed).toBe(code)
  // The refusal must be the very first frame received, before the connection closes.
  if (message) expect(received[0]).toMatchObject({ id: 'h', type: 'error', error: { message } })
  expect(await bystander.invoke('echo', 'still here')).toBe('still here')
})

test('odd fields in an admitted connection harm nobody', async () => {
  const { socket, received } = await openRawPeer(
    server.port,
    handshake({ token: 'right', clientCapabilities: 7, workspaceId: {}, webContentsId: 'x', lastSeq: 'y' }),
  )
  // Waits for the one answer to the handshake, so that the replies to the frames below start at
  // index 1.
  await vi.waitFor(() => expect(received).toHaveLength(1))
  for (const frame of [
    { id: '1', type: 'request', channel: 'echo', args: 'text' },
    { id: '2', type: 'request', channel: '' },
    { id: '3', type: 'request', channel: '__proto__', args: [] },
    { id: '4', type: 'response', result: 1 },
    { id: '5', type: 'sequence_ack', lastSeq: 'all' },
    { id: '6', type: 'handshake' },
    { id: '7', type: 'request', channel: 'echo', args: ['last'] },
  ]) {
    socket.send(JSON.stringify(frame))
  }
  // An answer to the last frame proves that none of the six before it ended the connection.
  await vi.waitFor(() => expect(received.at(-1)).toMatchObject({ id: '7', result: 'last' }))
  expect(received.slice(1, 4)).toMatchObject([
    { id: '1' },
    { id: '2', error: { code: 'CHANNEL_NOT_FOUND', message: 'Missing channel' } },
    { id: '3', error: { code: 'CHANNEL_NOT_FOUND' } },
  ])
  socket.terminate()
})

test('a full server turns others away before they speak', async () => {
  // Raw connections from earlier tests leave the count with a delay; the one that remains is the
  // bystander.
  await vi.waitFor(() => expect(server.getConnectedClientCount()).toBe(1))
  const guests = await Promise.all([openRawPeer(server.port, admitted), openRawPeer(server.port, admitted)])
  await vi.waitFor(() => expect(server.getConnectedClientCount()).toBe(3))
  // One bystander and two guests make three, the maximum. This peer sends no frame at all, so the
  // refusal cannot depend on a handshake.
  expect(await (await openRawPeer(server.port)).closed).toBe(4008)
  for (const guest of guests) guest.socket.terminate()
})
