/*
 * Takes an RPC call with one argument too large to send at once, in numbered base64 chunks, and
 * runs it as if it had come whole. A start is checked and gets a folder in the temporary
 * directory; chunks are written there in any order; the commit reads them back by index, checks
 * size and checksum, parses the JSON and calls the channel's handler. Open transfers and committed
 * outcomes sit in two maps in memory under the same id, and another client's transfer is refused.
 * Each stored chunk restarts a timer that ends a transfer gone silent.
 */
import { constants, isAscii } from 'node:buffer'
import { createHash, randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { TRANSFER, type TransferStart } from '@lumet/shared/protocol/contracts/transfer'
import type { HandlerFn, RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { removeOwnTemporary } from '@lumet/shared/utils/old-temporaries'
import { isProcessRunning } from '@lumet/shared/utils/process-running'
import { CONSOLE_LOGGER, createScopedLogger } from '../../runtime/console-logger'
import { holdsTooManyValues } from '../../transport/value-count'
import { registerHandlers } from '../register-handlers'

const log = createScopedLogger(CONSOLE_LOGGER, 'Transfer:server')

const DEFAULT_TRANSFER_TTL_MS = 5 * 60 * 1000
/**
 * The digits are the process id that startTransfer puts into the name. The sweep at registration
 * reads them back, so both must change together.
 */
const FOLDER_NAME = /^lumet-transfer-(\d+)-/

interface CheckedStart extends TransferStart {
  /**
   * Looked up once at the start: a later registration for the channel doesn't change a transfer
   * under way.
   */
  handler: HandlerFn
}

interface ActiveTransfer extends CheckedStart {
  id: string
  /** Holds the chunks until the commit. */
  folder: string
  ownerClientId: string
  /**
   * Indexes and not a count, so a chunk sent twice counts once.
   */
  received: Set<number>
  timer?: NodeJS.Timeout
}

const activeTransfers = new Map<string, ActiveTransfer>()
// Nothing asynchronous finishes once the process exits, hence the synchronous removal.
process.on('exit', () => {
  for (const { folder } of activeTransfers.values()) rmSync(folder, { recursive: true, force: true })
})
/** What finished calls answered, by the id of their transfer. */
const committedCalls = new Map<string, { ownerClientId: string; outcome: Promise<unknown> }>()
const transferableHandlers = new Map<string, HandlerFn>()

/** Lets calls of the channel arrive in chunks; the handler is the one that serves its plain calls. */
export function setTransferableHandler(channel: string, handler: HandlerFn): void {
  transferableHandlers.set(channel, handler)
}

export function registerTransferHandlers(server: RpcServer): void {
  // Not awaited, so the handlers are there at once and a failed sweep costs only a warning.
  removeAbandonedChunks().catch((error: unknown) => log.warn('Old transfers stay on the disk:', error))
  registerHandlers(server, TRANSFER, {
    startTransfer,
    sendTransferChunk: receiveChunk,
    commitTransfer,
    abortTransfer,
  })
}

async function startTransfer({ clientId }: RequestContext, given?: TransferStart) {
  // Comes before the folder is made: a refused start leaves nothing to clean up.
  const start = checkStart(given)
  const id = randomUUID()
  const folder = join(tmpdir(), `lumet-transfer-${process.pid}-${id}`)
  // What travels is somebody's session: for no other user of the machine.
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const transfer: ActiveTransfer = { ...start, id, folder, ownerClientId: clientId, received: new Set() }
  activeTransfers.set(id, transfer)
  restartTimer(transfer)
  const { chunkCount, totalBytes, channel } = start
  log.info(`Started transfer ${id}: ${chunkCount} chunks, ${megabytes(totalBytes)}, channel: ${channel}`)
  return { transferId: id }
}

function checkStart(start: TransferStart | undefined): CheckedStart {
  if (!start || !Number.isInteger(start.chunkCount) || start.chunkCount < 1) {
    throw new Error('Invalid chunkCount')
  }
  const { totalBytes, chunkCount, channel, args, largeArgIndex, checksum } = start
  if (!Number.isInteger(totalBytes) || totalBytes < 0) throw new Error('Invalid totalBytes')
  // Every chunk carries something.
  if (chunkCount > Math.max(1, totalBytes)) throw new Error('Invalid chunkCount')
  // The payload becomes a single string before it is parsed. Decoding never gives more characters
  // than there were bytes, so the byte count is a sufficient bound.
  if (totalBytes > constants.MAX_STRING_LENGTH) throw new Error(`Payload too large: ${megabytes(totalBytes)}`)
  if (typeof channel !== 'string' || !channel) throw new Error('Missing target channel')
  if (!Array.isArray(args)) throw new Error('Missing deferred args')
  const handler = transferableHandlers.get(channel)
  if (!handler) throw new Error(`Channel ${channel} does not support chunked transfer`)
  // The payload takes this place in args, so args must already hold an entry for it; an empty list
  // is refused with any index.
  if (!Number.isInteger(largeArgIndex) || largeArgIndex < 0 || largeArgIndex >= args.length) {
    throw new Error('Invalid largeArgIndex')
  }
  return { totalBytes, chunkCount, channel, args, largeArgIndex, checksum, handler }
}

async function receiveChunk(
  ctx: RequestContext,
  chunk?: { transferId: string; index: number; data: string },
) {
  const transfer = findOwnTransfer(ctx, chunk?.transferId)
  const { index, data } = chunk!
  const { chunkCount, received, id } = transfer
  if (!Number.isInteger(index) || index < 0 || index >= chunkCount) {
    throw new Error(`Invalid chunk index: ${index}`)
  }
  if (typeof data !== 'string' || !data) throw new Error('Missing chunk data')
  await writeFile(chunkFile(transfer, index), data, 'base64')
  // During the write the timer, an abort or a commit may have ended the transfer. Going on would
  // start a new timer for something that is gone and tell the sender that its chunk counts.
  requireActive(transfer)
  received.add(index)
  restartTimer(transfer)
  // Of 25 chunks, those with index 9, 19 and 24 are logged.
  if ((index + 1) % 10 === 0 || index === chunkCount - 1) {
    log.info(`Received chunk ${index + 1}/${chunkCount} for ${id.slice(0, 8)}`)
  }
  return { received: index }
}

/** A sender whose line was cut before it heard the answer asks again: the call itself runs once. */
async function commitTransfer(ctx: RequestContext, commit?: { transferId: string }): Promise<unknown> {
  // A committed id is no longer among the active ones, so this lookup has to come first. The
  // second caller gets the same promise, whether it is pending, fulfilled or rejected.
  const earlier = committedCalls.get(commit?.transferId ?? '')
  if (earlier) {
    requireOwner(earlier, ctx)
    return earlier.outcome
  }
  const transfer = findOwnTransfer(ctx, commit?.transferId)
  const { id, chunkCount, received, ownerClientId } = transfer
  log.info(`Committing transfer ${id.slice(0, 8)}: ${received.size}/${chunkCount} chunks received`)
  requireAllChunks(transfer)
  // Stops the timer, which could otherwise delete the files while they are read. Nothing is
  // awaited from here until the outcome is stored, so a second commit can't slip in between and
  // find the id in neither map.
  forgetTransfer(transfer)
  const outcome = runCall(ctx, transfer)
  committedCalls.set(id, { ownerClientId, outcome })
  // Counted from the commit, not from the end of the call.
  setTimeout(() => committedCalls.delete(id), getTransferTtlMs()).unref()
  return outcome
}

async function runCall(ctx: RequestContext, transfer: ActiveTransfer): Promise<unknown> {
  const { id, channel, largeArgIndex, handler } = transfer
  let payload: unknown
  try {
    payload = parsePayload(transfer, await readChunks(transfer))
  } catch (error) {
    // Nothing has run yet, so this failure isn't kept and the sender has to start anew. A failure
    // of the handler below stays stored, and a repeated commit gets it again.
    committedCalls.delete(id)
    throw error
  } finally {
    await removeChunks(transfer)
  }
  try {
    // With args ['a', null] and largeArgIndex 1 the handler gets ctx, 'a' and the payload;
    // transfer.args itself stays as it was.
    const result: unknown = await handler(ctx, ...transfer.args.with(largeArgIndex, payload))
    log.info(`Handler ${channel} completed successfully`)
    return result
  } catch (error) {
    log.error(`Handler ${channel} failed:`, error)
    throw error
  }
}

interface ReadPayload {
  bytes: Buffer
  length: number
  checksum: string
}

/** Copied and hashed by the chunk, so that others have their turn between. */
async function readChunks(transfer: ActiveTransfer): Promise<ReadPayload> {
  // This memory isn't zeroed, so parsePayload must compare the length before it reads the bytes.
  // Chunks of 6 and 6 bytes for a total of 10 are cut off in the copy, but length still reaches 12
  // and gives the excess away.
  const bytes = Buffer.allocUnsafe(transfer.totalBytes)
  const hash = createHash('sha256')
  let length = 0
  for (let index = 0; index < transfer.chunkCount; index++) {
    const chunk = await readFile(chunkFile(transfer, index))
    hash.update(chunk)
    chunk.copy(bytes, length)
    length += chunk.length
  }
  return { bytes, length, checksum: hash.digest('hex') }
}

async function abortTransfer(ctx: RequestContext, abort?: { transferId: string }) {
  // After a commit or an expiry this answers false instead of throwing; a call that has begun
  // isn't stopped.
  if (!abort || !activeTransfers.has(abort.transferId)) return { aborted: false }
  const transfer = findOwnTransfer(ctx, abort.transferId)
  await cleanupTransfer(transfer)
  log.warn(`Transfer aborted by client: ${transfer.id.slice(0, 8)}`)
  return { aborted: true }
}

/** The transfer stays open, so that the sender can send what is missing. */
function requireAllChunks({ chunkCount, received }: ActiveTransfer): void {
  const count = chunkCount - received.size
  if (count === 0) return
  const first: number[] = []
  // Of 4 chunks with 0 and 2 received, count is 2 and the message lists [1, 3].
  for (let index = 0; first.length < Math.min(count, 10); index++) {
    if (!received.has(index)) first.push(index)
  }
  throw new Error(`Missing ${count} chunk(s): [${first.join(', ')}${count > 10 ? '...' : ''}]`)
}

function parsePayload(
  { totalBytes, checksum, chunkCount }: ActiveTransfer,
  { bytes, length, checksum: actual }: ReadPayload,
): unknown {
  if (length !== totalBytes) {
    throw new Error(`Payload size mismatch: expected ${totalBytes} bytes, got ${length}`)
  }
  if (checksum && actual !== checksum) {
    const [expected, got] = [checksum, actual].map((digest) => `${digest.slice(0, 12)}...`)
    throw new Error(`Checksum mismatch: expected ${expected}, got ${got}`)
  }
  try {
    // The catch below replaces this message as well, so the sender reads the same error as for
    // broken JSON.
    if (holdsTooManyValues(bytes)) throw new Error('Too many values')
    return JSON.parse(bytes.toString(isAscii(bytes) ? 'latin1' : 'utf8')) as unknown
  } catch {
    throw new Error(`Failed to parse reassembled payload (${megabytes(length)}, ${chunkCount} chunks)`)
  }
}

async function cleanupTransfer(transfer: ActiveTransfer): Promise<void> {
  // Goes first, so that a chunk still being written fails in requireActive afterwards.
  forgetTransfer(transfer)
  await removeChunks(transfer)
}

function forgetTransfer({ id, timer }: ActiveTransfer): void {
  clearTimeout(timer)
  activeTransfers.delete(id)
}

async function removeChunks({ folder }: Pick<ActiveTransfer, 'folder'>): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch(() => {})
}

/** What a server leaves behind that is killed in the middle of a transfer. Others may have theirs in the same place. */
async function removeAbandonedChunks(): Promise<void> {
  for (const name of await readdir(tmpdir())) {
    const pid = FOLDER_NAME.exec(name)?.[1]
    // Folders of running processes stay, this server's own included.
    if (pid && !isProcessRunning(Number(pid))) await removeOwnTemporary(name).catch(() => {})
  }
}

function findOwnTransfer(ctx: RequestContext, transferId: string | undefined): ActiveTransfer {
  const transfer = activeTransfers.get(transferId ?? '')
  if (!transfer) throw new Error(`Unknown transfer: ${transferId}`)
  requireOwner(transfer, ctx)
  return transfer
}

function requireOwner(
  { ownerClientId }: Pick<ActiveTransfer, 'ownerClientId'>,
  { clientId }: RequestContext,
): void {
  if (ownerClientId !== clientId) throw new Error('Transfer owned by different client')
}

/** It may have ended while a file was read or written. */
function requireActive({ id }: ActiveTransfer): void {
  if (!activeTransfers.has(id)) throw new Error(`Unknown transfer: ${id}`)
}

/** A sender that falls silent leaves nothing behind. */
function restartTimer(transfer: ActiveTransfer): void {
  clearTimeout(transfer.timer)
  transfer.timer = setTimeout(() => {
    log.warn(`TTL expired for transfer ${transfer.id} — cleaning up`)
    void cleanupTransfer(transfer)
  }, getTransferTtlMs()).unref()
}

function getTransferTtlMs(): number {
  // Unset gives NaN, which falls back to the default, as do zero, negative and infinite values.
  const ttl = Number(process.env.LUMET_TRANSFER_TTL_MS)
  return Number.isFinite(ttl) && ttl > 0 ? ttl : DEFAULT_TRANSFER_TTL_MS
}

function chunkFile({ folder }: ActiveTransfer, index: number): string {
  return join(folder, `chunk-${String(index).padStart(6, '0')}`)
}

function megabytes(bytes: number): string {
  return `${(bytes / 1024 / 1024).toFixed(1)}MB`
}
