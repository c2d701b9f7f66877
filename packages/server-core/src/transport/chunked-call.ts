import { createHash } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { createLogger } from '@lumet/core/scoped-logger'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'
import { errorText } from './error-text'

export const CHUNK_SIZE = 2 * 1024 * 1024
/** From this size on, an argument is better sent in chunks than in one message. */
export const CHUNKED_TRANSFER_THRESHOLD = 5 * 1024 * 1024
/** Attempts for each chunk, the first included. */
const MAX_CHUNK_RETRIES = 3
const CHUNK_RETRY_DELAY = 1000

const { transfer: CHANNELS } = RPC_CHANNELS
const log = createLogger('ChunkedRPC')

export interface PreparedChunkedPayload {
  bytes: Buffer
  checksum: string
  chunkCount: number
}

export function getChunkCount(totalBytes: number): number {
  return Math.ceil(totalBytes / CHUNK_SIZE)
}

/** Writes the value once, so that a caller can look at the size before it decides how to send it. */
export function prepareChunkedPayload(value: unknown): PreparedChunkedPayload {
  const bytes = Buffer.from(JSON.stringify(value))
  const checksum = createHash('sha256').update(bytes).digest('hex')
  return { bytes, checksum, chunkCount: getChunkCount(bytes.length) }
}

/**
 * Calls a channel with one argument that is too large for a message. Its value must be plain JSON. The result, or the
 * error, is that of a direct call.
 */
export async function invokeChunked(
  client: Pick<RpcClient, 'invoke'>,
  channel: string,
  args: unknown[],
  largeArgIndex: number,
  options: {
    onProgress?: (sent: number, chunkCount: number) => void
    prepared?: PreparedChunkedPayload
  } = {},
): Promise<unknown> {
  const { onProgress, prepared = prepareChunkedPayload(args[largeArgIndex]) } = options
  const { bytes, checksum, chunkCount } = prepared
  const { transferId } = (await client.invoke(CHANNELS.START, {
    totalBytes: bytes.length,
    chunkCount,
    channel,
    args: args.with(largeArgIndex, null),
    largeArgIndex,
    checksum,
  })) as { transferId: string }
  log.info(`Transfer started: ${transferId}, ${chunkCount} chunks, channel: ${channel}`)
  try {
    for (let index = 0; index < chunkCount; index++) {
      const data = bytes.subarray(index * CHUNK_SIZE, (index + 1) * CHUNK_SIZE).toString('base64')
      await sendChunk(client, { transferId, index, data }, chunkCount)
      onProgress?.(index + 1, chunkCount)
    }
    return await client.invoke(CHANNELS.COMMIT, { transferId })
  } catch (error) {
    await client.invoke(CHANNELS.ABORT, { transferId }).catch(() => {})
    throw error
  }
}

async function sendChunk(
  client: Pick<RpcClient, 'invoke'>,
  chunk: { transferId: string; index: number; data: string },
  chunkCount: number,
): Promise<void> {
  const name = `Chunk ${chunk.index + 1}/${chunkCount}`
  for (let attempt = 1; ; attempt++) {
    try {
      await client.invoke(CHANNELS.CHUNK, chunk)
      return
    } catch (error) {
      const reason = errorText(error)
      if (attempt === MAX_CHUNK_RETRIES) {
        throw new Error(`${name} failed after ${MAX_CHUNK_RETRIES} attempts: ${reason}`, { cause: error })
      }
      log.warn(`${name} failed (attempt ${attempt}/${MAX_CHUNK_RETRIES}): ${reason}. Retrying ...`)
      await sleep(CHUNK_RETRY_DELAY)
    }
  }
}
