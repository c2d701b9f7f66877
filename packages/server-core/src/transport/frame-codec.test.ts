/*
 * Holds the binary frame codec to the text codec: both must write the same text and read each
 * other's, including base64 in forms that `encodeFrame` doesn't write.
 */
import type { MessageEnvelope } from '@lumet/shared/protocol/envelope'
import { deserializeEnvelope, serializeEnvelope } from '@lumet/shared/protocol/envelope-codec'
import { expect, test } from 'vitest'
import { decodeFrame, encodeFrame } from './frame-codec'

/**
 * Values wrap at 256, so index 37 holds 3.
 */
const bytesOf = (length: number) => Uint8Array.from({ length }, (_, i) => i * 7)

test('frames hold the same text that pages write, for arrays of any length among any text', () => {
  // The short lengths cover each kind of padding; the next two lie on either side of the encoder's
  // step of 49,152 bytes.
  const lengths = [0, 1, 2, 3, 48 * 1024 - 1, 48 * 1024 + 1, 200_000]
  // `\0` and `#0` are texts that look like the codec's own placeholders.
  const args = ['€ \0 "', ...lengths.map(bytesOf), { deep: [[[bytesOf(5)]]], text: '#0' }]
  const envelope: MessageEnvelope = { id: '1', type: 'request', channel: 'test', args }
  const text = serializeEnvelope(envelope)
  const frame = encodeFrame(envelope) as Buffer
  expect(frame.toString() === text).toBe(true)
  expect(serializeEnvelope(decodeFrame(frame)) === text).toBe(true)
  expect(serializeEnvelope(deserializeEnvelope(text)) === text).toBe(true)
})

test.each([
  ['escaped by another writer', '\\/\\/8=', [255, 255]],
  ['without padding', 'AQI', [1, 2]],
  ['broken into lines', 'AQ\\nID', [1, 2, 3]],
  ['nothing but padding', '=', []],
])('reads base64 %s', (_name, base64, bytes) => {
  const frame = `{"id":"1","type":"event","channel":"a","args":[{"__lumetRpcType":"u8","base64":"${base64}"}]}`
  expect([...(decodeFrame(Buffer.from(frame)).args![0] as Uint8Array)]).toEqual(bytes)
})
