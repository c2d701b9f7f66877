import { MESSAGE_TYPES, type MessageEnvelope, type WireError } from './envelope'

const WIRE_TYPE_KEY = '__lumetRpcType'
const WIRE_BASE64_KEY = 'base64'
const UINT8_WIRE_TYPE = 'u8'

/** Deeper values are refused in both directions, before they overflow the stack of whoever walks them next. */
const MAX_DEPTH = 1000

type Fields = Record<string, unknown>

/**
 * Writes an envelope as the text of one message. Fails on values that contain themselves. `writeBytes` gives the text
 * that stands for a byte array; arrays that lie deep inside a value are always written out.
 */
export function serializeEnvelope(envelope: MessageEnvelope, writeBytes = bytesToBase64): string {
  return writeJson(envelope, 0, writeBytes)!
}

/** Reads a message's text. Fails on anything but a well-formed envelope. */
export function deserializeEnvelope(text: string, readBytes = base64ToBytes): MessageEnvelope {
  const value = decodeWireValue(JSON.parse(text), readBytes)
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

function isWireError(value: unknown): value is WireError {
  return isFields(value) && value.code != null && typeof value.message === 'string'
}

/** Gives the value with every byte array in it written as a base64 record; the input stays as it is. */
export function encodeWireValue(value: unknown, depth = 0): unknown {
  if (typeof value !== 'object' || value === null) return value
  const bytes = asBytes(value)
  if (bytes) return { [WIRE_TYPE_KEY]: UINT8_WIRE_TYPE, [WIRE_BASE64_KEY]: bytesToBase64(bytes) }
  // Only an object's own fields cross, not the text that a date or an address would write for itself.
  const writesItself = typeof (value as Fields).toJSON === 'function'
  return convertFields(writesItself ? { ...value, toJSON: undefined } : value, encodeWireValue, depth)
}

/** Gives a parsed value with every base64 record in it turned back into bytes; the input stays as it is. */
export function decodeWireValue(value: unknown, readBytes = base64ToBytes): unknown {
  const decode = (value: unknown, depth: number): unknown => {
    if (typeof value !== 'object' || value === null) return value
    const { [WIRE_TYPE_KEY]: type, [WIRE_BASE64_KEY]: base64 } = value as Fields
    if (type !== UINT8_WIRE_TYPE || typeof base64 !== 'string') return convertFields(value, decode, depth)
    return readBytes(base64)
  }
  return decode(value, 0)
}

/** What a byte array's text begins with. */
export const BYTES_OPENING = `{"${WIRE_TYPE_KEY}":"${UINT8_WIRE_TYPE}","${WIRE_BASE64_KEY}":"`

/** Copies only lists and records in which something changes: most messages hold no bytes at all. */
function convertFields(
  value: object,
  convert: (value: unknown, depth: number) => unknown,
  depth: number,
): object {
  if (depth >= MAX_DEPTH) throw new RangeError('Value is nested too deeply or contains itself')
  const source = value as Fields
  let result = source
  for (const key of Object.keys(source)) {
    const field = source[key]
    if (typeof field !== 'object' || field === null) continue
    const converted = convert(field, depth + 1)
    if (converted === field) continue
    if (result === source)
      result = (Array.isArray(value) ? [...(value as unknown[])] : { ...source }) as Fields
    // A plain assignment to a field named __proto__ would replace the record's prototype.
    Object.defineProperty(result, key, {
      value: converted,
      enumerable: true,
      writable: true,
      configurable: true,
    })
  }
  return result
}

/**
 * Writes the outer levels by hand, for there sit the long texts and byte arrays, on which JSON.stringify is slow;
 * it does the rest. Gives nothing for what JSON leaves out.
 */
function writeJson(
  value: unknown,
  depth: number,
  writeBytes: (bytes: Uint8Array) => string,
): string | undefined {
  if (typeof value === 'string') return quote(value)
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  const bytes = asBytes(value)
  if (bytes) return `${BYTES_OPENING}${writeBytes(bytes)}"}`
  if (depth > 2) return JSON.stringify(encodeWireValue(value))
  // `map` would leave out the gaps of a list.
  if (Array.isArray(value))
    return `[${Array.from(value, (element) => writeJson(element, depth + 1, writeBytes) ?? 'null').join()}]`
  let fields = ''
  for (const key of Object.keys(value)) {
    const field = writeJson((value as Fields)[key], depth + 1, writeBytes)
    if (field !== undefined) fields += `${fields && ','}${quote(key)}:${field}`
  }
  return `{${fields}}`
}

function quote(text: string): string {
  return /^[ !#-[\]-~]*$/.test(text) ? `"${text}"` : JSON.stringify(text)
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
