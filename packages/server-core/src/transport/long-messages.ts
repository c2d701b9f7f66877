import { wholeCharacters } from '@lumet/core/cut-text'
import { CONNECTION_LOST } from '@lumet/shared/protocol/connection-state'
import { MAX_REQUEST_BYTES } from '@lumet/shared/protocol/envelope'
import { CodedError } from '@lumet/shared/protocol/rpc-contracts'

// A file that travels in one message holds up for minutes all that is said behind it, be it a click on "Stop" or the
// words of an agent. So long requests and answers go in pieces, and others pass between them. The client sends the pieces
// of its requests, and asks for those of answers.

/** Takes one piece of a request. Only servers that have it are sent any. */
export const REQUEST_PIECE_CHANNEL = 'transport:requestPiece'
/** Gives one piece of an answer. */
export const ANSWER_PIECE_CHANNEL = 'transport:answerPiece'
export const PIECE_LENGTH = 256 * 1024
/** Enough to keep a quick line busy until the first answer is back. */
const PIECES_AT_ONCE = 4
/** Where a piece takes longer, the line itself is slow: several at once would only hold up what others say. */
const SLOW_MS = 500

export function cutIntoPieces(message: string): string[] {
  const pieces: string[] = []
  for (let start = 0; start < message.length;) {
    const end = wholeCharacters(message, start + PIECE_LENGTH)
    pieces.push(message.slice(start, end))
    start = end
  }
  return pieces
}

/** Shared by what travels at the same time, however much that is: each has its pieces sent in turn with the others'. */
export class PieceTurns {
  private atOnce = 1
  private underWay = 0
  private readonly waiting: (() => void)[] = []

  async begin(): Promise<void> {
    if (this.underWay >= this.atOnce) await new Promise<void>((resolve) => this.waiting.push(resolve))
    else this.underWay++
  }

  /** Says how long the piece took, if it came through. */
  end(took?: number): void {
    if (took !== undefined) this.atOnce = took > SLOW_MS ? 1 : PIECES_AT_ONCE
    this.underWay--
    while (this.waiting.length > 0 && this.underWay < this.atOnce) {
      this.underWay++
      this.waiting.shift()!()
    }
  }
}

/** Calls for each piece in turn, a few at a time, and gives what the calls gave. */
export async function callForPieces<Piece, Result>(
  pieces: readonly Piece[],
  call: (piece: Piece) => Promise<Result>,
  turns = new PieceTurns(),
): Promise<Result[]> {
  const calls: Promise<Result>[] = []
  let hasFailed = false
  for (const piece of pieces) {
    await turns.begin()
    // The first failure is told; those behind it would say the same.
    if (hasFailed) {
      turns.end()
      break
    }
    const start = Date.now()
    const made = call(piece)
    made.then(
      () => turns.end(Date.now() - start),
      () => {
        hasFailed = true
        turns.end()
      },
    )
    calls.push(made)
  }
  return Promise.all(calls)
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

/** Pieces of answers that their client has not asked for yet, by the request's id. */
export type WaitingAnswers = Map<string, string[]>

/** An answer is given once, and its last piece last. */
export function takePiece(answers: WaitingAnswers, id: unknown, index: unknown): string {
  const pieces = answers.get(id as string)
  const piece = pieces?.[index as number]
  if (!pieces || piece === undefined) throw new CodedError(CONNECTION_LOST, 'This answer is gone')
  if (index === pieces.length - 1) answers.delete(id as string)
  return piece
}
