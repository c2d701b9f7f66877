/*
 * Splits the JSON bytes of one large argument into chunks and sends them over ordinary calls:
 * start, then each chunk in order, then commit, whose answer is the result. The transfer id from
 * the start ties the later calls together. Chunks and commit retry by different rules, and
 * whatever still fails after the start leads to an abort before the error reaches the caller.
 */
import { errorText } from '@lumet/core/error-text'
import { createLogger } from '@lumet/core/scoped-logger'
import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import { invoke } from '@lumet/shared/protocol/contract'
import { TRANSFER } from '@lumet/shared/protocol/contracts/transfer'
import { bytesToBase64 } from '@lumet/shared/protocol/envelope-codec'
import { CodedError, type RpcClient } from '@lumet/shared/protocol/rpc-contracts'
import { createHash } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'

/**
 * Counted in raw bytes; as base64 a full chunk grows by a third, to 2,796,204 characters.
 */
export const CHUNK_SIZE = 2 * 1024 * 1024
/**
 * Counts all attempts including the first, so a chunk is sent again at most twice.
 */
const MAX_CHUNK_RETRIES = 3
/**
 * With a second between attempts, the pauses alone add up to 29 seconds before the commit gives
 * up.
 */
const MAX_COMMIT_ATTEMPTS = 30
const CHUNK_RETRY_DELAY = 1000

/** A large argument as it travels: the bytes of its JSON text. */
interface Payload {
  bytes: Uint8Array
  /** SHA-256 of the bytes, in lowercase hexadecimal digits. */
  checksum: string
  chunkCount: number
}

const log = createLogger('')

function getChunkCount(totalBytes: number): number {
  return Math.ceil(totalBytes / CHUNK_SIZE)
}

function preparePayload(value: unknown): Payload {
  // Size and checksum are taken from the encoded bytes, since a character may need several of
  // them.
  const bytes = new TextEncoder().encode(JSON.stringify(value))
  const checksum = createHash('sha256').update(bytes).digest('hex')
  return { bytes, checksum, chunkCount: getChunkCount(bytes.length) }
}

export interface ChunkedCall {
  client: Pick<RpcClient, 'invoke'>
  channel: string
  args: readonly unknown[]
  /** Which argument travels in chunks. */
  largeArgIndex: number
  onProgress?: (sentChunks: number, chunkCount: number) => void
}

/** Calls a channel whose one argument is too large for a single message; gives what a direct call would give. */
export async function invokeChunked(call: ChunkedCall): Promise<unknown> {
  const { client, channel, args, largeArgIndex } = call
  const payload = preparePayload(args[largeArgIndex])
  const { bytes, checksum, chunkCount } = payload
  const megabytes = (bytes.length / (1024 * 1024)).toFixed(1)
  log.info(
    `[ChunkedRPC] Starting transfer: ${chunkCount} chunks, ${megabytes}MB, ` +
      `sha256: ${checksum.slice(0, 12)}..., channel: ${channel}`,
  )
  // `with` copies the arguments, so the caller's array stays whole, and the `null` keeps the
  // others at their positions. This call stands before the `try` because a failed start leaves no
  // id to abort.
  const { transferId } = await invoke(client, TRANSFER.startTransfer, {
    totalBytes: bytes.length,
    chunkCount,
    channel,
    args: args.with(largeArgIndex, null),
    largeArgIndex,
    checksum,
  })
  log.info(`[ChunkedRPC] Transfer started: ${transferId}`)
  try {
    for (let index = 0; index < chunkCount; index++) {
      await sendChunk(client, transferId, payload, index)
      // Reported only once the chunk's call has succeeded; a callback that throws also ends in the
      // abort below.
      call.onProgress?.(index + 1, chunkCount)
      // Of 23 chunks, this logs 10, 20 and 23.
      if ((index + 1) % 10 === 0 || index + 1 === chunkCount) {
        log.info(`[ChunkedRPC] Sent chunk ${index + 1}/${chunkCount}`)
      }
    }
    log.info('[ChunkedRPC] All chunks sent, committing...')
    const result = await commit(client, transferId)
    log.info('[ChunkedRPC] Transfer committed successfully')
    return result
  } catch (error) {
    // A failing abort is swallowed, so that the caller sees the error that caused it.
    await invoke(client, TRANSFER.abortTransfer, { transferId }).catch(() => {})
    throw error
  }
}

/** When the line is cut, the server still has the answer: reporting a failure would make the user try a second time. */
async function commit(client: ChunkedCall['client'], transferId: string): Promise<unknown> {
  let cut: Error | undefined
  for (let attempt = 1; ; attempt++) {
    try {
      return await invoke(client, TRANSFER.commitTransfer, { transferId })
    } catch (error) {
      // A coded error other than a connection loss is final. If it says the transfer is unknown
      // after an earlier cut, that cut is thrown instead, because it is what really went wrong
      // first.
      if (error instanceof CodedError && !isConnectionLoss(error))
        throw cut && error.message.startsWith('Unknown transfer') ? cut : error
      // Keeps the first loss; later attempts don't replace it.
      cut ??= error instanceof Error ? error : new Error(errorText(error))
      if (attempt === MAX_COMMIT_ATTEMPTS) throw cut
      log.warn(`[ChunkedRPC] No answer to the commit (attempt ${attempt}): ${errorText(error)}`)
      await pause(CHUNK_RETRY_DELAY)
    }
  }
}

/**
 * Unlike the commit, this retries after any error, with the same index and data each time.
 */
async function sendChunk(
  client: ChunkedCall['client'],
  transferId: string,
  { bytes, chunkCount }: Payload,
  index: number,
): Promise<void> {
  // `subarray` stops at the end of the bytes, so the last chunk may be shorter: of 5,242,882
  // bytes, the third holds 1,048,578.
  const data = bytesToBase64(bytes.subarray(index * CHUNK_SIZE, (index + 1) * CHUNK_SIZE))
  const name = `Chunk ${index + 1}/${chunkCount} failed`
  for (let attempt = 1; ; attempt++) {
    try {
      await invoke(client, TRANSFER.sendTransferChunk, { transferId, index, data })
      return
    } catch (error) {
      const reason = errorText(error)
      if (attempt === MAX_CHUNK_RETRIES) throw new Error(`${name} after ${attempt} attempts: ${reason}`)
      log.warn(
        `[ChunkedRPC] ${name} (attempt ${attempt}/${MAX_CHUNK_RETRIES}): ${reason}. Retrying in ${CHUNK_RETRY_DELAY}ms...`,
      )
      await pause(CHUNK_RETRY_DELAY)
    }
  }
}
