import { wholeCharacters } from '@lumet/core/cut-text'
import { CONNECTION_LOST } from '@lumet/shared/protocol/connection-state'
import { MAX_REQUEST_BYTES } from '@lumet/shared/protocol/envelope'
import { CodedError } from '@lumet/shared/protocol/rpc-contracts'

// A file that leaves in one message holds up for minutes all that its sender says behind it, be it a click on "Stop". So
// long requests go in pieces, and others pass between them.

/** Takes one piece. Only servers that have it are sent any. */
export const PIECE_CHANNEL = 'transport:piece'
export const PIECE_LENGTH = 256 * 1024
/** Enough to keep a quick line busy until the first answer is back, and soon gone on a slow one. */
const PIECES_AT_ONCE = 4

export async function sendInPieces(
  request: string,
  sendPiece: (piece: string) => Promise<unknown>,
): Promise<void> {
  const underway: Promise<unknown>[] = []
  for (let start = 0; start < request.length;) {
    const end = wholeCharacters(request, start + PIECE_LENGTH)
    const sent = sendPiece(request.slice(start, end))
    // The first failure is told below; those behind it say the same.
    sent.catch(() => {})
    underway.push(sent)
    if (underway.length === PIECES_AT_ONCE) await underway.shift()
    start = end
  }
  await Promise.all(underway)
}

/** What has come of a long request. Each client sends them one after another. */
export interface ArrivingRequest {
  id: string
  pieces: Buffer[]
  length: number
}

export function addPiece(
  arriving: ArrivingRequest | undefined,
  id: unknown,
  piece: unknown,
): ArrivingRequest {
  if (typeof id !== 'string' || typeof piece !== 'string') throw new Error('Invalid piece of a request')
  const bytes = Buffer.from(piece)
  const request = arriving?.id === id ? arriving : { id, pieces: [], length: 0 }
  request.length += bytes.length
  if (request.length > MAX_REQUEST_BYTES) throw new Error('The request is too large')
  request.pieces.push(bytes)
  return request
}

/** Fails as a cut line does when the pieces came before the cut: the sender then sends them again. */
export function joinPieces(arriving: ArrivingRequest | undefined, id: string): Buffer {
  if (arriving?.id !== id) throw new CodedError(CONNECTION_LOST, 'The pieces of this request are gone')
  return Buffer.concat(arriving.pieces)
}
