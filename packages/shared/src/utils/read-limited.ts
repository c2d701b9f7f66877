/** What a message's media may weigh. */
export const MAX_MEDIA_BYTES = 50 * 1024 * 1024

/** Reads a body whole, but gives up as soon as it grows beyond the limit. */
export async function readLimited(response: Response, limit = MAX_MEDIA_BYTES): Promise<Buffer> {
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of response.body ?? []) {
    size += piece.length
    if (size > limit) throw new Error(`The file is larger than ${limit} bytes`)
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}
