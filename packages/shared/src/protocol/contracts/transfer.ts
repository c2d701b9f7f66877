import { call } from '../contract'

/** What the sender declares about a call whose one large argument follows in chunks. */
export interface TransferStart {
  totalBytes: number
  chunkCount: number
  channel: string
  /** All arguments of the call, with a placeholder for the large one. */
  args: unknown[]
  largeArgIndex: number
  checksum?: string
}

export const TRANSFER = {
  startTransfer: call<(start: TransferStart) => Promise<{ transferId: string }>>('transfer:start'),
  sendTransferChunk:
    call<(chunk: { transferId: string; index: number; data: string }) => Promise<{ received: number }>>(
      'transfer:chunk',
    ),
  commitTransfer: call<(commit: { transferId: string }) => Promise<unknown>>('transfer:commit'),
  abortTransfer: call<(abort: { transferId: string }) => Promise<{ aborted: boolean }>>('transfer:abort'),
}
