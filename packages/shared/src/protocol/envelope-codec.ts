import { MESSAGE_TYPES, type MessageEnvelope, type WireError } from './envelope'

export const WIRE_TYPE_KEY = '__lumetRpcType'
export const WIRE_BASE64_KEY = 'base64'
export const UINT8_WIRE_TYPE = 'u8'

/** Deeper values are refused in both directions, before they overflow the stack of whoever walks them next. */
const MAX_DEPTH = 1000

type Fields = Record<string, unknown>

/** Writes an envelope as the text of one message. Fails on values that contain themselves. */
export function serializeEnvelope(envelope: MessageEnvelope): string {
  return JSON.stringify(encodeWireValue(envelope))
}

/** Reads a message's text. Fails on anything but a well-formed envelope. */
export function deserializeEnvelope(text: string): MessageEnvelope {
  const value = decodeWireValue(JSON.parse(text))
  if (!validateEnvelopeShape(value)) throw new Error('Invalid envelope shape')
  return value
}

export function validateEnvelopeShape(value: unknown): value is MessageEnvelope {
  if (!isFields(value)) return false
  const { id, type, error } = value
  if (typeof id !== 'string' || id === '') return false
  switch (MESSAGE_TYPES.find((known) => known === type)) {
    case undefined:
      return false
    case 'handshake_ack':
      return typeof value.clientId === 'string' && value.clientId !== ''
    case 'request':
    case 'event':
      return typeof value.channel === 'string'
    case 'response':
      return error === undefined || isWireError(error)
    case 'error':
      return isWireError(error)
    default:
      return true
  }
}

export function isWireError(value: unknown): value is WireError {
  return isFields(value) && value.code != null && typeof value.message === 'string'
}

/** Copies a value with every byte array in it written as a base64 record. */
export function encodeWireValue(value: unknown, depth = 0): unknown {
  if (typeof value !== 'object' || value === null) return value
  const bytes = asBytes(value)
  if (bytes) return { [WIRE_TYPE_KEY]: UINT8_WIRE_TYPE, [WIRE_BASE64_KEY]: bytesToBase64(bytes) }
  return copy(value, encodeWireValue, depth)
}

/** Copies a parsed value with every base64 record in it turned back into bytes. */
export function decodeWireValue(value: unknown, depth = 0): unknown {
  if (typeof value !== 'object' || value === null) return value
  const { [WIRE_TYPE_KEY]: type, [WIRE_BASE64_KEY]: base64 } = value as Fields
  if (type === UINT8_WIRE_TYPE && typeof base64 === 'string') return base64ToBytes(base64)
  return copy(value, decodeWireValue, depth)
}

function copy(value: object, convert: (value: unknown, depth: number) => unknown, depth: number): unknown {
  if (depth >= MAX_DEPTH) throw new RangeError('Value is nested too deeply or contains itself')
  if (Array.isArray(value)) return value.map((element) => convert(element, depth + 1))
  const result: Fields = {}
  for (const [key, field] of Object.entries(value)) {
    const converted = convert(field, depth + 1)
    if (key === '__proto__') {
      // A plain assignment would replace the record's prototype.
      Object.defineProperty(result, key, {
        value: converted,
        enumerable: true,
        writable: true,
        configurable: true,
      })
    } else {
      result[key] = converted
    }
  }
  return result
}

function asBytes(value: object): Uint8Array | undefined {
  if (value instanceof Uint8Array) return value
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  return undefined
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null
}

// Pages have no Buffer; where there is one it is many times faster.
const NodeBuffer = (globalThis as { Buffer?: typeof Buffer }).Buffer

export function bytesToBase64(bytes: Uint8Array): string {
  if (NodeBuffer) return NodeBuffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
  const step = 0x8000 // Function calls take only so many arguments.
  let binary = ''
  for (let i = 0; i < bytes.length; i += step) {
    binary += String.fromCharCode(...bytes.subarray(i, i + step))
  }
  return btoa(binary)
}

export function base64ToBytes(base64: string): Uint8Array {
  if (NodeBuffer) {
    const buffer = NodeBuffer.from(base64, 'base64')
    // Small buffers are windows on a shared pool, which the receiver must not see through `.buffer`.
    const pooled = buffer.buffer.byteLength !== buffer.byteLength
    return pooled ? new Uint8Array(buffer) : new Uint8Array(buffer.buffer)
  }
  const binary = atob(base64)
  const bytes = new Uint8Array(binary.length)
  for (let i = 0; i < binary.length; i++) bytes[i] = binary.charCodeAt(i)
  return bytes
}
