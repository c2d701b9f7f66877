/*
 * Calls a real server over loopback and checks how answers, failures, timeouts and events come
 * back to the client. One server and one everyday client are set up once and shared; tests that
 * need other options open their own client with `connect`. Handlers added inside a test stay on
 * the server, and the contexts recorded by 'who' pile up across tests until one empties them.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { CLIENT_OPEN_FILE_DIALOG } from '@lumet/shared/protocol/client-capabilities'
import { HANDLER_TIMEOUT_MS } from '@lumet/shared/protocol/envelope'
import { CodedError, type RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { requestClientOpenExternal, requestClientOpenPath } from './client-requests'
import { createNodeRpcClient } from './node-rpc-client'
import type { WsRpcClientOptions } from './rpc-client'
import { WsRpcServer } from './rpc-server'

const server = new WsRpcServer({ requireAuth: true, validateToken: (token) => token === 'right' })
const contexts: RequestContext[] = []
/**
 * A function, because the port is known only after `listen`.
 */
const connect = (options: WsRpcClientOptions = {}) =>
  createNodeRpcClient(`ws://127.0.0.1:${server.port}`, { token: 'right', ...options })
const client = () => everyday
let everyday: ReturnType<typeof connect>

beforeAll(async () => {
  server.handle('echo', (_ctx, value: unknown) => value)
  server.handle('wait', async (_ctx, ms: number) => pause(ms, ms))
  server.handle('who', (ctx) => void contexts.push(ctx))
  server.handle('fail', (_ctx, how: string) => {
    if (how === 'coded') throw new CodedError('SESSION_NOT_IDLE', 'Busy')
    // eslint-disable-next-line @typescript-eslint/only-throw-error -- handlers of others may do it
    throw how === 'text' ? 'just a text' : new Error('Broken')
  })
  // The call stays open while the server asks the same client in turn, and ends with what that
  // client answers.
  server.handle('choose', ({ clientId }) => server.invokeClient(clientId, CLIENT_OPEN_FILE_DIALOG))
  const loop: unknown[] = []
  // An array that contains itself has no end when written out.
  loop.push(loop)
  server.handle('loop', () => loop)
  await server.listen()
  everyday = connect({ workspaceId: 'ws-1', webContentsId: 7 })
})
afterAll(() => {
  everyday.destroy()
  server.close()
})

test('each call gets its own answer, with bytes, null and nothing as they were', async () => {
  // The answers come back in the order 10, 20, 30, so each must be matched to its call by id and
  // not by arrival.
  expect(await Promise.all([30, 10, 20].map((ms) => client().invoke('wait', ms)))).toEqual([30, 10, 20])
  const value = { bytes: new Uint8Array([1, 2, 3]), none: null }
  expect(await client().invoke('echo', value)).toEqual(value)
  expect(await client().invoke('echo', null)).toBeNull()
  expect(await client().invoke('who')).toBeUndefined()
  // The lengths must match too: 'who' has been called exactly once so far.
  expect(contexts).toMatchObject([{ clientId: expect.any(String), workspaceId: 'ws-1', webContentsId: 7 }])
})

test.each([
  ['fail', 'plain', 'HANDLER_ERROR', 'Broken'],
  ['fail', 'text', 'HANDLER_ERROR', 'just a text'],
  ['fail', 'coded', 'SESSION_NOT_IDLE', 'Busy'],
  ['loop', '', 'HANDLER_ERROR', 'Value is nested too deeply or contains itself'],
  ['nowhere', '', 'CHANNEL_NOT_FOUND', 'No handler for: nowhere'],
])('%s %s fails with %s', async (channel, how, code, message) => {
  await expect(client().invoke(channel, how)).rejects.toMatchObject({ code, message })
})

test('a question to the user may stand open for as long as it likes', async () => {
  // Only these three are faked. `pause` comes from `node:timers/promises` and keeps real time,
  // which the loop below needs while the sockets work.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  try {
    const asker = connect({
      clientCapabilities: [CLIENT_OPEN_FILE_DIALOG],
      requestTimeout: HANDLER_TIMEOUT_MS,
    })
    let choose: ((folder: string) => void) | undefined
    asker.handleCapability(CLIENT_OPEN_FILE_DIALOG, () => new Promise((resolve) => (choose = resolve)))
    const answer = asker.invoke('choose')
    // The question has to travel to the server and back before the dialog handler runs and sets
    // `choose`.
    while (!choose) await pause(5)
    // Passes three times the limit given to the client as its request timeout. `PendingInvokes`
    // sets no timer for this channel either, so only the answer ends the wait.
    vi.advanceTimersByTime(3 * HANDLER_TIMEOUT_MS)
    choose('/shop')
    expect(await answer).toBe('/shop')
    asker.destroy()
  } finally {
    vi.useRealTimers()
  }
})

test('other calls overtake a long one where their order does not matter', async () => {
  // Lists the channels whose long calls others may pass. The short 'wait' overtakes without being
  // listed itself.
  const sender = connect({ overtakable: ['echo'] })
  await sender.invoke('who')
  const answered: string[] = []
  // Each piece would end inside a character.
  const files = ['a', 'b'].map((letter) => letter + '\u{1F4C8}"'.repeat(1_000_000))
  // In JSON the quote is escaped, so a repetition takes four units: two for the symbol and two for
  // the quote. A million of them make about 4,000,000 units, or 16 pieces of 262,144.
  const long = files.map((file) => sender.invoke('echo', file).finally(() => answered.push('long')))
  // Starts after both long calls, yet must be answered before either.
  await sender.invoke('wait', 1).then(() => answered.push('short'))
  expect(await Promise.all(long)).toEqual(files)
  expect(answered).toEqual(['short', 'long', 'long'])
  const bytes = new Uint8Array(1_000_000).fill(7)
  expect(await sender.invoke('echo', bytes)).toEqual(bytes)
  sender.destroy()
})

test('a second try takes no late answer to the first, and a long failure stays one', async () => {
  let tries = 0
  let answerFirst = () => {}
  server.handle('draw', async () => {
    const attempt = ++tries
    // The first attempt hangs until the second arrives and releases it, long after its caller has
    // given up at 500 ms.
    if (attempt === 1) await new Promise<void>((resolve) => (answerFirst = resolve))
    answerFirst()
    // Leaves time for the first attempt's late answer to go out ahead of this one. The caller must
    // still receive twos and no ones.
    if (attempt === 2) await pause(50)
    // The error text is long enough to need pieces, and must arrive as a failure and not as a
    // result.
    if (attempt === 3) throw new Error('-'.repeat(1_000_000))
    return String(attempt).repeat(1_000_000)
  })
  const reader = connect({ overtakable: ['draw'], requestTimeout: 500 })
  await expect(reader.invoke('draw')).rejects.toThrow('Request timeout')
  // The others may take as long as they need.
  Reflect.get(reader, 'options').requestTimeout = undefined
  expect(await reader.invoke('draw')).toMatch(/^2+$/)
  await expect(reader.invoke('draw')).rejects.toThrow('---')
  reader.destroy()
})

test('an answer is taken in before the event that came behind it, as in a browser', async () => {
  const heard: string[] = []
  const reader = connect()
  reader.on('changed', () => heard.push('changed'))
  server.handle('read', ({ clientId }) => {
    // Pushes the event right behind the answer, so both frames may reach the client in one read.
    // `allowSynchronousEvents: false` there gives the `then` below its turn between the two.
    process.nextTick(() => server.push({ channel: 'changed' }, { to: 'client', clientId }))
    return 'read'
  })
  await reader.invoke('echo')
  await reader.invoke('read').then((text) => heard.push(String(text)))
  await expect.poll(() => heard).toEqual(['read', 'changed'])
  reader.destroy()
})

test('a refused token says so to the calls that wait, and to whoever watches the connection', async () => {
  const stranger = connect({ token: 'wrong', autoReconnect: false })
  await expect(stranger.invoke('echo', 1)).rejects.toThrow('Invalid token')
  // Polls because the call may fail before the close code has come in. Without reconnecting, the
  // failed state stays in place.
  await expect
    .poll(() => stranger.getConnectionState())
    .toMatchObject({
      status: 'failed',
      lastError: { kind: 'auth', message: 'Invalid token' },
      lastClose: { code: 4005 },
    })
  stranger.destroy()
})

test('calls fail at once when there is nobody to answer them', async () => {
  // Counts on nothing listening at this port.
  const lost = createNodeRpcClient('ws://127.0.0.1:9', { autoReconnect: false })
  await expect(lost.invoke('echo')).rejects.toThrow('WebSocket error')
  const hasty = connect({ requestTimeout: 50 })
  await expect(hasty.invoke('wait', 500)).rejects.toThrow('Request timeout: wait (50ms)')
  hasty.destroy()
  const patient = connect()
  // The expectation is attached before `destroy`, so the rejection finds a handler when it
  // happens.
  const ended = expect(patient.invoke('wait', 10_000)).rejects.toThrow('Client destroyed')
  // An answer here shows that the connection stands, so `destroy` ends a call that is truly
  // waiting.
  await patient.invoke('echo')
  patient.destroy()
  await ended
  await expect(patient.invoke('echo')).rejects.toThrow('Client destroyed (channel: echo)')
})

test('the server asks a client only for what it offers', async () => {
  const window = connect({ clientCapabilities: ['client:openPath', 'client:openExternal'] })
  window.handleCapability('client:openPath', async (path) =>
    pause(5, { error: `No program for ${String(path)}` }),
  )
  window.handleCapability('client:openExternal', () => {
    throw new Error('Blew up')
  })
  // Earlier tests have left contexts behind; the first entry must be this window's.
  contexts.length = 0
  await window.invoke('who')
  const { clientId } = contexts[0]!
  // An error that the handler returns arrives as an ordinary result, whereas the one thrown for
  // 'client:openExternal' is reported with its code in front.
  expect(await requestClientOpenPath(server, clientId, '/a')).toEqual({ error: 'No program for /a' })
  expect(await requestClientOpenExternal(server, clientId, 'x:')).toEqual({
    opened: false,
    error: 'HANDLER_ERROR: Blew up',
  })
  await expect(server.invokeClient(clientId, 'client:confirmDialog')).rejects.toMatchObject({
    code: 'CAPABILITY_UNAVAILABLE',
  })

  // Replaces the earlier handler with one that never answers, so only the lost connection can end
  // the request.
  window.handleCapability('client:openPath', () => new Promise(() => {}))
  const pending = expect(server.invokeClient(clientId, 'client:openPath')).rejects.toMatchObject({
    code: 'CLIENT_DISCONNECTED',
  })
  await window.invoke('echo')
  window.destroy()
  await pending
})

test('a message that the server would not take fails alone', async () => {
  const waiting = client().invoke('wait', 200)
  // Base64 turns three bytes into four characters, so 80 MiB become about 107 MiB of text. This
  // client lists no overtakable channels, so the call is not cut into pieces.
  const tooLarge = new Uint8Array(80 * 1024 * 1024)
  await expect(client().invoke('echo', tooLarge)).rejects.toThrow('Too large to send in one message: echo')
  // Had the large message closed the connection, this earlier call would have failed with it.
  expect(await waiting).toBe(200)
})
