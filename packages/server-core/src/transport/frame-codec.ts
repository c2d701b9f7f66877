import { isAscii } from 'node:buffer'
import type { MessageEnvelope } from '@lumet/shared/protocol/envelope'
import {
  base64ToBytes,
  BYTES_OPENING,
  deserializeEnvelope,
  serializeEnvelope,
} from '@lumet/shared/protocol/envelope-codec'

// Messages as Node's sockets carry them. Long byte arrays pass between bytes and base64 in small steps: a text of many
// megabytes costs several times what its bytes do.

/** Stands for a byte array in a message's text, where it can't occur otherwise: JSON escapes it. */
const MARK = '\0'
/** Begins the number of a byte array that was taken out of a frame; no base64 text does. */
const LIFTED = '#'
const OPENING = Buffer.from(BYTES_OPENING)
/** A multiple of three bytes makes whole groups of base64. */
const STEP = 48 * 1024
const STEP_BASE64 = (STEP / 3) * 4

/** Gives bytes only where there are byte arrays to carry. */
export function encodeFrame(envelope: MessageEnvelope): string | Buffer {
  const arrays: Buffer[] = []
  const text = serializeEnvelope(envelope, (bytes) => {
    arrays.push(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength))
    return MARK
  })
  if (arrays.length === 0) return text

  const pieces = text.split(MARK)
  const arraysLength = arrays.reduce((sum, { length }) => sum + Math.ceil(length / 3) * 4, 0)
  const frame = Buffer.allocUnsafe(Buffer.byteLength(text) - arrays.length + arraysLength)
  let end = frame.write(pieces[0]!)
  arrays.forEach((bytes, i) => {
    for (let from = 0; from < bytes.length; from += STEP) {
      end += frame.write(bytes.toString('base64', from, from + STEP), end, 'latin1')
    }
    end += frame.write(pieces[i + 1]!, end)
  })
  return frame
}

/** Fails on anything but a well-formed envelope. */
export function decodeFrame(frame: Buffer): MessageEnvelope {
  const arrays: Uint8Array[] = []
  const pieces: Buffer[] = []
  let copied = 0
  let opening = frame.indexOf(OPENING)
  while (opening !== -1) {
    const start = opening + OPENING.length
    const end = frame.indexOf('"', start)
    const bytes = end === -1 ? undefined : readBase64(frame.subarray(start, end))
    if (bytes) {
      pieces.push(frame.subarray(copied, start), Buffer.from(LIFTED + arrays.length))
      arrays.push(bytes)
      copied = end
    }
    opening = frame.indexOf(OPENING, start)
  }
  const rest = arrays.length === 0 ? frame : Buffer.concat([...pieces, frame.subarray(copied)])
  return deserializeEnvelope(
    rest.toString(isAscii(rest) ? 'latin1' : 'utf8'),
    (base64) => (base64.startsWith(LIFTED) && arrays[Number(base64.slice(1))]) || base64ToBytes(base64),
  )
}

/** Nothing for a text that is not written as `encodeFrame` does: JSON may escape it, and others may break it up. */
function readBase64(text: Buffer): Uint8Array | undefined {
  const padding = text.at(-1) !== 0x3d ? 0 : text.at(-2) !== 0x3d ? 1 : 2
  const bytes = Buffer.allocUnsafeSlow(Math.max(0, Math.floor((text.length / 4) * 3) - padding))
  let end = 0
  for (let from = 0; from < text.length; from += STEP_BASE64) {
    end += bytes.write(text.toString('latin1', from, from + STEP_BASE64), end, 'base64')
  }
  return end === bytes.length ? new Uint8Array(bytes.buffer) : undefined
}
