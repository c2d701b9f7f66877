/*
 * Checks how an argument too large for one message is sent in chunks, put together and handed to
 * the real call. Most tests talk to the registered handlers directly through a small client, and
 * one uses a real server and connection to cut the line. The stub named imported stands at the end
 * of the path and shows whether, how often and with what the call ran. Chunks lie in folders below
 * the temporary directory, which is set to the home folder before the handlers are registered.
 */
import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { CodedError, type HandlerFn } from '@lumet/shared/protocol/rpc-contracts'
import { afterEach, expect, test, vi } from 'vitest'
import { CHUNK_SIZE, invokeChunked } from '../../transport/chunked-call'
import { createNodeRpcClient } from '../../transport/node-rpc-client'
import { WsRpcServer } from '../../transport/rpc-server'
import { registerTransferHandlers, setTransferableHandler } from './transfer'

// Other runs of the tests use the machine's own at the same time.
process.env.TMPDIR = homedir()

/**
 * The handlers are caught in a map by channel, so a test can call them without a connection.
 */
const handlers = new Map<string, HandlerFn>()
registerTransferHandlers({
  handle: (channel, handler) => void handlers.set(channel, handler),
  push: () => {},
  invokeClient: () => Promise.reject(new Error('no client')),
})
/**
 * Answers with the length of the bundle, which shows that the payload took its place between the
 * other two arguments.
 */
const imported = vi.fn((_ctx: unknown, workspace: string, bundle: string, mode: string) =>
  Promise.resolve([workspace, bundle.length, mode]),
)
setTransferableHandler('sessions:import', imported)

/**
 * Builds a caller with an id of its own, which the ownership test needs. Errors are wrapped in a
 * CodedError so that invokeChunked meets a coded error here too.
 */
const clientOf = (clientId: string) => ({
  invoke: async (channel: string, ...args: unknown[]): Promise<unknown> => {
    try {
      return await handlers.get(channel)!({ clientId, workspaceId: null, webContentsId: null }, ...args)
    } catch (error) {
      throw new CodedError('HANDLER_ERROR', (error as Error).message)
    }
  },
})
const ana = clientOf('ana')

/**
 * A valid start that a test can spoil one field at a time. The null in args keeps the place, at
 * index 1, that the payload will fill.
 */
const start = (fields: object = {}) => ({
  totalBytes: 6,
  chunkCount: 2,
  channel: 'sessions:import',
  args: ['ws', null],
  largeArgIndex: 1,
  ...fields,
})
const open = async (fields?: object) =>
  (await ana.invoke('transfer:start', start(fields))) as { transferId: string }
const chunk = (text: string) => Buffer.from(text).toString('base64')
const openFolders = () => readdirSync(homedir()).filter((name) => name.startsWith('lumet-transfer-'))

afterEach(() => {
  // The shortened lifetime of the last test is set through the environment and must not reach
  // other tests.
  vi.unstubAllEnvs()
  imported.mockClear()
})

test('a large argument arrives whole, whatever its text, and leaves nothing behind', async () => {
  // Every chunk border falls into a character of several bytes.
  const bundle = '€'.repeat(CHUNK_SIZE)
  const progress = vi.fn()
  const call = { client: ana, channel: 'sessions:import', largeArgIndex: 1 }
  const sending = invokeChunked({ ...call, args: ['ws', bundle, 'move'], onProgress: progress })
  expect(await sending).toEqual(['ws', bundle.length, 'move'])
  expect(imported.mock.calls[0]![2]).toBe(bundle)
  expect(progress).toHaveBeenLastCalledWith(4, 4)
  expect(openFolders()).toEqual([])

  // An error of the call itself has to reach the sender with its message, just as an answer does.
  imported.mockRejectedValueOnce(new Error('No such workspace'))
  await expect(invokeChunked({ ...call, args: ['x', {}] })).rejects.toThrow('No such workspace')
})

test('missing chunks may follow, and two commits run the call once', async () => {
  // Twelve chunks of one byte: a quote, ten letters and a quote, which together are the JSON of a
  // string of ten characters.
  const { transferId } = await open({ chunkCount: 12, totalBytes: 12 })
  const send = (index: number, data: string) =>
    ana.invoke('transfer:chunk', { transferId, index, data: chunk(data) })
  const commit = () => ana.invoke('transfer:commit', { transferId })
  // The last chunk goes first, so eleven are missing. The message lists ten of them and cuts off
  // the rest.
  await send(11, '"')
  await expect(commit()).rejects.toThrow('Missing 11 chunk(s): [0, 1, 2, 3, 4, 5, 6, 7, 8, 9...]')
  for (let index = 0; index < 11; index++) await send(index, index === 0 ? '"' : 'x')
  // Sending a chunk again replaces it. Chunk 0 is the quote, so chunk 3 holds the third letter,
  // and the result reads "xxyxxxxxxx".
  await send(3, 'y')
  // The second commit arrives while the first is under way. Both get the answer, but the import
  // runs once.
  expect(await Promise.all([commit(), commit()])).toEqual([
    ['ws', 10, undefined],
    ['ws', 10, undefined],
  ])
  expect(imported.mock.calls.map((call) => call[2])).toEqual(['xxyxxxxxxx'])
})

test('a line that is cut at the last step costs neither the answer nor a second call', async () => {
  const server = new WsRpcServer()
  registerTransferHandlers(server)
  await server.listen()
  const client = createNodeRpcClient(`ws://127.0.0.1:${server.port}`)
  // The connection is dropped while the import runs, and the answer waits until the client has
  // noticed. It therefore can't travel over the old line and must be had over the new one.
  imported.mockImplementationOnce(async () => {
    const cut = new Promise<void>((resolve) => {
      client.onConnectionStateChanged(({ status }) => status !== 'connected' && resolve())
    })
    client.reconnectNow()
    await cut
    return ['done']
  })
  const call = { client, channel: 'sessions:import', args: ['ws', 'bundle'], largeArgIndex: 1 }
  expect(await invokeChunked(call)).toEqual(['done'])
  expect(imported).toHaveBeenCalledOnce()
  client.destroy()
  server.close()
})

test('chunks that a server left behind are removed at the next start', async () => {
  // The folder name carries the process id of the server that made it. One id belongs to no
  // running process, the other to this test, whose folder must stay.
  const [old, fresh] = [99999999, process.pid].map((pid) => join(homedir(), `lumet-transfer-${pid}-x`))
  for (const folder of [old!, fresh!]) mkdirSync(folder)
  registerTransferHandlers({ handle() {}, push() {}, invokeClient: () => Promise.reject(new Error()) })
  // Registering the handlers starts the clean-up but doesn't wait for it, so the test polls until
  // the old folder is gone.
  await vi.waitFor(() => expect(existsSync(old!)).toBe(false))
  expect(existsSync(fresh!)).toBe(true)
  rmSync(fresh!, { recursive: true })
})

// Each case spoils one field of the valid start. Index 2 lies just past the two arguments, and
// "sessions:export" has no handler registered for transfers.
test.each([
  [{ chunkCount: 0 }, 'Invalid chunkCount'],
  [{ chunkCount: 20_000_000 }, 'Invalid chunkCount'],
  [{ totalBytes: 2 ** 40 }, 'Payload too large'],
  [{ totalBytes: -1 }, 'Invalid totalBytes'],
  [{ channel: 'sessions:export' }, 'Channel sessions:export does not support chunked transfer'],
  [{ largeArgIndex: 2 }, 'Invalid largeArgIndex'],
])('a start with %j is refused', async (fields, message) => {
  await expect(open(fields)).rejects.toThrow(message)
})

// The cases fail one check after another: "12" is shorter than the three bytes announced, then has
// the right size but the wrong checksum, and "{" has the right size but isn't whole JSON.
test.each([
  [{ totalBytes: 3 }, '12', 'Payload size mismatch: expected 3 bytes, got 2'],
  [
    { totalBytes: 2, checksum: 'f'.repeat(64) },
    '12',
    /^Checksum mismatch: expected f{12}\.\.\., got [0-9a-f]{12}\.\.\.$/,
  ],
  [{ totalBytes: 1 }, '{', 'Failed to parse reassembled payload (0.0MB, 1 chunks)'],
])('a damaged payload (%j) ends the transfer', async (fields, text, message) => {
  const { transferId } = await open({ chunkCount: 1, ...fields })
  await ana.invoke('transfer:chunk', { transferId, index: 0, data: chunk(text) })
  await expect(ana.invoke('transfer:commit', { transferId })).rejects.toThrow(message)
  // After a damaged payload the transfer is gone, so a repeated commit doesn't know it and the
  // sender has to start afresh.
  await expect(ana.invoke('transfer:commit', { transferId })).rejects.toThrow(
    `Unknown transfer: ${transferId}`,
  )
  expect(imported).not.toHaveBeenCalled()
})

test('a transfer belongs to its client, and ends when that falls silent', async () => {
  vi.stubEnv('LUMET_TRANSFER_TTL_MS', '300')
  const { transferId } = await open()
  const data = chunk('x')
  // Knowing the id of a transfer isn't enough: adding a chunk, committing and aborting are each
  // refused to another client.
  for (const [channel, more] of [
    ['transfer:chunk', { index: 0, data }],
    ['transfer:commit', {}],
    ['transfer:abort', {}],
  ] as const) {
    await expect(clientOf('eve').invoke(channel, { transferId, ...more })).rejects.toThrow(
      'Transfer owned by different client',
    )
  }
  await vi.waitFor(async () =>
    expect(await ana.invoke('transfer:abort', { transferId })).toEqual({ aborted: false }),
  )
})
