import { extname } from 'node:path'

/** File systems take 255, and an id or a number may be added. */
const MAX_BYTES = 200
const MAX_ENDING_LENGTH = 10

/** Shortens a name that no file system would take, but not its ending. */
export function fitFileName(name: string): string {
  const bytes = Buffer.from(name)
  if (bytes.length <= MAX_BYTES) return name
  const ending = extname(name).length <= MAX_ENDING_LENGTH ? extname(name) : ''
  const start = bytes.subarray(0, MAX_BYTES - Buffer.byteLength(ending))
  // A letter that was cut in two is left out.
  return new TextDecoder().decode(start, { stream: true }) + ending
}
