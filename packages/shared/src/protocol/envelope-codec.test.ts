/*
 * Checks the codec both as a whole and by its parts. `request` wraps arguments in a minimal valid
 * envelope, and `roundTrip` writes and reads that envelope and hands back only the arguments.
 * Other cases call the encoding, decoding and shape functions directly, or load a second copy of
 * the module that finds no Buffer.
 */
import { describe, expect, test, vi } from 'vitest'
import type { MessageEnvelope } from './envelope'
import {
  decodeWireValue,
  deserializeEnvelope,
  encodeWireValue,
  serializeEnvelope,
  validateEnvelopeShape,
} from './envelope-codec'

const request = (...args: unknown[]): MessageEnvelope => ({ id: '1', type: 'request', channel: 'test', args })
const roundTrip = (...args: unknown[]) => deserializeEnvelope(serializeEnvelope(request(...args))).args

test('carries plain data and byte arrays at any depth', () => {
  const bytes = new Uint8Array([37, 80, 68, 70, 45])
  // The computed key makes `__proto__` a field of its own; written plainly, it would set the
  // literal's prototype. The bytes beside it force decoding to copy this record, and the field has
  // to survive that. They also lie deep enough for writeJson to leave them to encodeWireValue.
  const args = [1, 'two', null, { list: [{ bytes }], ['__proto__']: 3 }, new Uint8Array()]
  expect(roundTrip(...args)).toEqual(args)
  expect(serializeEnvelope(request(bytes))).toContain('{"__lumetRpcType":"u8","base64":"JVBERi0="}')
})

test('takes any byte buffer, window or not', () => {
  const buffer = new Float32Array([1, 2, 3]).buffer
  const [window, raw] = roundTrip(new Float32Array(buffer, 4, 2), buffer) as Uint8Array<ArrayBuffer>[]
  // Reading the whole `.buffer` gives exactly two floats only if the decoded array owns a buffer
  // of 8 bytes. A window on a shared pool would show more.
  expect([...new Float32Array(window!.buffer)]).toEqual([2, 3])
  expect(raw).toHaveLength(12)
})

test('sends only plain data', () => {
  // In a list, undefined and Infinity become null, while a field that is undefined disappears. The
  // Date has no fields of its own, so it becomes an empty record and not its ISO text.
  expect(roundTrip(undefined, Infinity, new Date(), { gone: undefined })).toEqual([null, null, {}, {}])
  // What `delete` leaves behind.
  expect(roundTrip([, 1, ,])).toEqual([[null, 1, null]])
})

test('pages without Buffer write and read the same base64', async () => {
  // The codec looks for Buffer once, while its module loads. The stub therefore has to be in place
  // first, and the copy that the import at the top loaded has to be dropped.
  vi.stubGlobal('Buffer', undefined)
  vi.resetModules()
  const page = await import('./envelope-codec')
  // The new copy has settled on having no Buffer by now, so the real one can return for the
  // comparisons below.
  vi.unstubAllGlobals()
  // More than one step of 0x8000 (32,768) bytes, so the text is put together from two parts. The
  // products wrap at 256, which brings in every byte value.
  const bytes = Uint8Array.from({ length: 40_000 }, (_, i) => i * 7)
  const base64 = page.bytesToBase64(bytes)
  expect(base64).toBe(Buffer.from(bytes).toString('base64'))
  expect(Buffer.compare(page.base64ToBytes(base64), bytes)).toBe(0)
})

test('leaves its input alone, and odd marker records as they are', () => {
  const value = { a: [new Uint8Array([1])] }
  encodeWireValue(value)
  expect(value).toEqual({ a: [new Uint8Array([1])] })
  const odd = [
    { __lumetRpcType: 'u8', base64: 5 },
    { __lumetRpcType: 'u16', base64: 'AQ==' },
  ]
  expect(decodeWireValue(odd)).toEqual(odd)
})

test('refuses values without an end', () => {
  const loop: unknown[] = []
  // With two references to itself, the list would double the work at each level if the walk went
  // on after reaching the depth limit. The first branch to get there has to end it all.
  loop.push(loop, loop)
  expect(() => serializeEnvelope(request(loop))).toThrow('contains itself')
  const deep = '['.repeat(200_000) + ']'.repeat(200_000)
  expect(() => deserializeEnvelope(`{"id":"1","type":"request","channel":"a","args":${deep}}`)).toThrow(
    RangeError,
  )
})

describe('the shape of an envelope', () => {
  // `id` and `clientId` must not be empty, but a request's channel may be. A response can do
  // without `error`, yet null doesn't count as leaving it out, and an error needs both a code and
  // a message.
  test.each<[boolean, unknown]>([
    [false, null],
    [false, 'text'],
    [false, { type: 'request', channel: 'test' }],
    [false, { id: '', type: 'request', channel: 'test' }],
    [false, { id: '1', type: 'unknown' }],
    [true, { id: '1', type: 'handshake' }],
    [true, { id: '1', type: 'request', channel: '' }],
    [false, { id: '1', type: 'event' }],
    [true, { id: '1', type: 'handshake_ack', clientId: 'abc-123' }],
    [false, { id: '1', type: 'handshake_ack', clientId: '' }],
    [false, { id: '1', type: 'handshake_ack', clientId: 42 }],
    [true, { id: '1', type: 'response', result: 42 }],
    [true, { id: '1', type: 'response', error: { code: 404, message: 'not found' } }],
    [false, { id: '1', type: 'response', error: { code: 'HANDLER_ERROR' } }],
    [false, { id: '1', type: 'response', error: null }],
    [false, { id: '1', type: 'error' }],
  ])('%s: %j', (valid, value) => expect(validateEnvelopeShape(value)).toBe(valid))

  test('is checked on decoded values', () => {
    expect(() => deserializeEnvelope('{"type":"request"}')).toThrow('Invalid envelope shape')
    expect(() =>
      deserializeEnvelope('{"id":{"__lumetRpcType":"u8","base64":"AQ=="},"type":"handshake"}'),
    ).toThrow('Invalid envelope shape')
    expect(() => deserializeEnvelope('not json')).toThrow(SyntaxError)
  })
})
