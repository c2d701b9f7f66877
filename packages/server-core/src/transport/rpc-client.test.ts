/*
 * Plays the server's side of a WebSocket by hand and checks how the client connects, loses its
 * line and comes back. `start` builds a client on `FakeSocket` and connects it, and each new
 * attempt replaces `FakeSocket.last`, so a test keeps a reference when it needs the former line. A
 * test then admits, feeds or loses that socket, and reads what was sent and which states were
 * told. Time stands still until a test advances the fake timers, which makes delays exact.
 */
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ClientSocket } from './client-socket'
import { WsRpcClient, type WsRpcClientOptions } from './rpc-client'

/** A line that the test plays by hand. */
class FakeSocket implements ClientSocket {
  static last: FakeSocket
  /**
   * Open from the start, because the client sends nothing on a socket in another state.
   */
  readyState = 1
  bufferedAmount = 0
  sent: Record<string, unknown>[] = []
  onopen: ClientSocket['onopen'] = null
  onmessage: ClientSocket['onmessage'] = null
  onclose: ClientSocket['onclose'] = null
  onerror: ClientSocket['onerror'] = null

  constructor(readonly url: string) {
    FakeSocket.last = this
  }
  send(text: string): void {
    this.sent.push(JSON.parse(text) as Record<string, unknown>)
  }
  /**
   * The close event comes within the call itself, while a real socket tells of it later. The
   * client has to bear both.
   */
  close(): void {
    this.lose(1000)
  }
  /**
   * State 3 is closed. It is set before the event, so that a client that reacts at once no longer
   * finds the line open.
   */
  lose(code: number): void {
    this.readyState = 3
    this.onclose?.({ code, reason: '', wasClean: code === 1000 })
  }
  /**
   * The spread comes last, so an `id` in the envelope replaces the 'x', as a response needs to
   * find its call.
   */
  receive(envelope: object): void {
    this.onmessage?.({ data: JSON.stringify({ id: 'x', ...envelope }) })
  }
  /**
   * Opening makes the client send its handshake, so `sent[0]` is the handshake and the first call
   * after it is `sent[1]`.
   */
  admit(fields: object = {}): void {
    this.onopen?.({})
    this.receive({ type: 'handshake_ack', clientId: 'me', ...fields })
  }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function start(options: WsRpcClientOptions = {}) {
  const client = new WsRpcClient('ws://127.0.0.1:1', { WebSocket: FakeSocket, ...options })
  const states: TransportConnectionState[] = []
  // Followed before `connect`, which already changes the state.
  client.onConnectionStateChanged((state) => states.push(state))
  client.connect()
  return { client, states }
}

test('waits twice as long after each short connection, and starts over after a long one', () => {
  const { states } = start({ maxReconnectDelay: 5000 })
  const delays = () => states.flatMap(({ nextRetryInMs }) => nextRetryInMs ?? [])
  // The fourth wait would be 8000, and the maximum of 5000 cuts it. Each connection here ends in
  // the same instant in which it was admitted, so the count of attempts is never set back.
  for (const delay of [1000, 2000, 4000, 5000]) {
    FakeSocket.last.admit()
    FakeSocket.last.lose(1006)
    expect(delays().at(-1)).toBe(delay)
    vi.advanceTimersByTime(delay)
  }
  FakeSocket.last.admit()
  // Ten seconds are what a connection must last before the count starts over.
  vi.advanceTimersByTime(10_000)
  FakeSocket.last.lose(1006)
  expect(delays().at(-1)).toBe(1000)
})

test('comes back as who it was, also after attempts that fail', async () => {
  const { client } = start({ workspaceId: 'ws-1' })
  FakeSocket.last.admit()
  const switching = client.invoke('window:switchWorkspace', 'ws-2')
  const { id } = FakeSocket.last.sent[1]!
  FakeSocket.last.receive({ type: 'response', id, result: { workspaceId: 'ws-2' } })
  await switching
  FakeSocket.last.receive({ type: 'event', channel: 'tick', args: [], seq: 1 })
  FakeSocket.last.lose(1006)
  vi.advanceTimersByTime(1000)
  // This attempt ends before its handshake is acknowledged. It got no identity of its own, and
  // must not wipe out the one from the first connection.
  FakeSocket.last.lose(1006)
  vi.advanceTimersByTime(2000)
  FakeSocket.last.admit({ reconnected: true })
  expect(FakeSocket.last.sent[0]).toMatchObject({ reconnectClientId: 'me', lastSeq: 1, workspaceId: 'ws-2' })
})

test('a call does not wait for the end of a socket that is closing', async () => {
  const { client } = start()
  FakeSocket.last.admit()
  const closing = FakeSocket.last
  // State 2 is closing: the client has not heard of an end yet and still believes itself
  // connected.
  closing.readyState = 2
  const answer = client.invoke('ask')
  expect(FakeSocket.last).not.toBe(closing)
  FakeSocket.last.admit({ reconnected: true })
  // The call leaves in a later microtask than the acknowledgement, so the request is not there at
  // once.
  await vi.waitFor(() => expect(FakeSocket.last.sent).toHaveLength(2))
  const [handshake, { id }] = FakeSocket.last.sent as [object, { id: string }]
  expect(handshake).toMatchObject({ reconnectClientId: 'me' })
  FakeSocket.last.receive({ type: 'response', id, result: 'here' })
  expect(await answer).toBe('here')
})

test('a listener that fails keeps no event from the others, and is heard of', () => {
  const { client } = start()
  const failure = new Error('Not so')
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard = vi.fn()
  client.on('tick', () => {
    throw failure
  })
  client.on('tick', heard)
  FakeSocket.last.admit()
  FakeSocket.last.receive({ type: 'event', channel: 'tick', args: [1], seq: 1 })
  expect(heard).toHaveBeenCalledWith(1)
  // The failing listener is registered first, so the second one hears the event only if the error
  // is caught between them.
  expect(report).toHaveBeenCalledWith(expect.any(String), failure)
  report.mockRestore()
})

test('a line to another machine that has died without a word is noticed, and one that is only quiet is kept', () => {
  // The socket's address is local, so the mode must be given: a local client does not check its
  // line.
  const { states } = start({ mode: 'remote' })
  const { last: line } = FakeSocket
  line.admit()
  const asked = () => line.sent.filter(({ channel }) => channel === 'server:homeDir')
  vi.advanceTimersByTime(15_000)
  line.receive({ type: 'response', id: asked()[0]!.id, result: '/home' })
  // The answer at 15 s counted as a sign of life. At 40 s the second question is out and still
  // open, which is not yet a loss; ten seconds later it is.
  vi.advanceTimersByTime(25_000)
  expect([asked().length, states.at(-1)!.status]).toEqual([2, 'connected'])
  vi.advanceTimersByTime(10_000)
  expect(states.at(-1)!.status).toBe('reconnecting')
})

test('a call fails when the line breaks under it, and at once while the client waits to try again', async () => {
  const { client } = start()
  FakeSocket.last.admit()
  const lost = expect(client.invoke('echo')).rejects.toThrow('Connection lost')
  FakeSocket.last.lose(1006)
  await lost
  await expect(client.invoke('echo')).rejects.toThrow('Connection closed (1006)')
  client.destroy()
  // No timer may outlive the client, not even the one for the next attempt.
  expect(vi.getTimerCount()).toBe(0)
})

test('a server tells its time; after it has announced its end, it is asked each half minute, and at once when the user does something', async () => {
  const { client, states } = start()
  FakeSocket.last.admit({ serverTime: Date.now() + 600_000 })
  expect(states.at(-1)).toMatchObject({ status: 'connected', serverAheadMs: 600_000 })
  FakeSocket.last.receive({ type: 'event', channel: 'server:shuttingDown', args: [{}], seq: 1 })
  FakeSocket.last.lose(1001)
  const waits = { status: 'reconnecting', nextRetryInMs: 30_000 }
  expect(states.at(-1)).toMatchObject({ ...waits, lastError: { code: 'SERVER_SHUTDOWN' } })
  vi.advanceTimersByTime(30_000)
  // A failed attempt does not end the long rhythm; an acknowledged handshake does.
  FakeSocket.last.lose(1006)
  expect(states.at(-1)).toMatchObject(waits)
  // This call starts an attempt in the middle of the pause instead of failing.
  const call = client.invoke('echo')
  FakeSocket.last.admit()
  FakeSocket.last.lose(1006)
  await expect(call).rejects.toThrow()
  // Two waits have gone before, so this one is 1000 * 2 ** 2 = 4000 ms.
  expect(states.at(-1)!.nextRetryInMs).toBeLessThan(30_000)
  client.destroy()
})

test('a silent server is given up after the time that was set', async () => {
  const { client, states } = start({ connectTimeout: 250, autoReconnect: false })
  const call = expect(client.invoke('echo')).rejects.toThrow('Connection timeout after 250ms')
  vi.advanceTimersByTime(250)
  await call
  expect(states.at(-1)).toMatchObject({ status: 'failed', lastError: { kind: 'timeout' } })
})

test('a file that takes minutes to leave is waited for, and a line on which nothing moves is not', async () => {
  const { client } = start({ mode: 'remote' })
  FakeSocket.last.admit()
  const socket = FakeSocket.last
  const call = expect(client.invoke('store', 'file')).rejects.toThrow('Connection lost')
  // One unit leaves every 2 s, from 100 down to 40, which makes 60 steps or 120 s. After that the
  // amount stays at 40, and the client gives the line up within another 40 s.
  for (socket.bufferedAmount = 100; socket.bufferedAmount > 40; socket.bufferedAmount--) {
    vi.advanceTimersByTime(2000)
  }
  expect(client.isConnected).toBe(true)
  vi.advanceTimersByTime(40_000)
  expect(client.isConnected).toBe(false)
  await call
})
