import { errorText } from '@lumet/core/error-text'
import { createLogger } from '@lumet/core/scoped-logger'
import { invoke } from '@lumet/shared/protocol/contract'
import { TRANSFER } from '@lumet/shared/protocol/contracts/transfer'
import { bytesToBase64 } from '@lumet/shared/protocol/envelope-codec'
import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'
import { createHash } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'

export const CHUNK_SIZE = 2 * 1024 * 1024
/** From this serialised size on a caller sends in chunks. */
export const CHUNKED_TRANSFER_THRESHOLD = 5 * 1024 * 1024
const MAX_CHUNK_RETRIES = 3
const CHUNK_RETRY_DELAY = 1000

/** A large argument as it travels: the bytes of its JSON text. */
export interface PreparedChunkedPayload {
  bytes: Uint8Array
  /** SHA-256 of the bytes, in lowercase hexadecimal digits. */
  checksum: string
  chunkCount: number
}

const log = createLogger('')

function getChunkCount(totalBytes: number): number {
  return Math.ceil(totalBytes / CHUNK_SIZE)
}

export function prepareChunkedPayload(value: unknown): PreparedChunkedPayload {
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
  /** The large argument, when the caller has serialised it already. */
  prepared?: PreparedChunkedPayload
}

/** Calls a channel whose one argument is too large for a single message; gives what a direct call would give. */
export async function invokeChunked(call: ChunkedCall): Promise<unknown> {
  const { client, channel, args, largeArgIndex } = call
  const payload = call.prepared ?? prepareChunkedPayload(args[largeArgIndex])
  const { bytes, checksum, chunkCount } = payload
  const megabytes = (bytes.length / (1024 * 1024)).toFixed(1)
  log.info(
    `[ChunkedRPC] Starting transfer: ${chunkCount} chunks, ${megabytes}MB, ` +
      `sha256: ${checksum.slice(0, 12)}..., channel: ${channel}`,
  )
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
      call.onProgress?.(index + 1, chunkCount)
      if ((index + 1) % 10 === 0 || index + 1 === chunkCount) {
        log.info(`[ChunkedRPC] Sent chunk ${index + 1}/${chunkCount}`)
      }
    }
    log.info('[ChunkedRPC] All chunks sent, committing...')
    const result = await invoke(client, TRANSFER.commitTransfer, { transferId })
    log.info('[ChunkedRPC] Transfer committed successfully')
    return result
  } catch (error) {
    await invoke(client, TRANSFER.abortTransfer, { transferId }).catch(() => {})
    throw error
  }
}

async function sendChunk(
  client: ChunkedCall['client'],
  transferId: string,
  { bytes, chunkCount }: PreparedChunkedPayload,
  index: number,
): Promise<void> {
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
