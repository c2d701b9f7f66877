/*
 * Tells binary content from text and finds a file extension for it. Raw bytes are judged by zeros,
 * control characters and the way they begin. A MIME type, where given and known, decides the
 * extension before the bytes do. For text that carries a file, a data URL is judged by its MIME
 * type and bare base64 by its first decoded bytes; both then pass the same minimum size.
 */
import { detectZipExtension } from './zip-kind'

const SAMPLE_SIZE = 8192
const MAX_CONTROL_SHARE = 0.1
const MIN_BASE64_LENGTH = 256
const MIN_DECODED_SIZE = 128

/**
 * Compared from the first byte on. No entry is the beginning of another, so their order doesn't
 * matter.
 */
const MAGIC_SIGNATURES: [bytes: number[], extension: string][] = [
  [[0x25, 0x50, 0x44, 0x46], '.pdf'],
  [[0x89, 0x50, 0x4e, 0x47], '.png'],
  [[0xff, 0xd8, 0xff], '.jpg'],
  [[0x47, 0x49, 0x46, 0x38], '.gif'],
  [[0x50, 0x4b, 0x03, 0x04], '.zip'],
  [[0x52, 0x61, 0x72, 0x21], '.rar'],
  [[0x1f, 0x8b], '.gz'],
  [[0x42, 0x4d], '.bmp'],
  [[0x49, 0x44, 0x33], '.mp3'],
  [[0xff, 0xfb], '.mp3'],
  [[0x4f, 0x67, 0x67, 0x53], '.ogg'],
  [[0x66, 0x4c, 0x61, 0x43], '.flac'],
]

/**
 * Files that start with RIFF name their form in bytes 8 to 11. The name has four characters, hence
 * the space in "AVI ".
 */
const RIFF_FORMS: Record<string, string> = { WEBP: '.webp', 'AVI ': '.avi', WAVE: '.wav' }

const MIME_TO_EXT: Record<string, string> = {
  'application/pdf': '.pdf',
  'application/zip': '.zip',
  'application/gzip': '.gz',
  'application/x-gzip': '.gz',
  'application/x-tar': '.tar',
  'application/x-rar-compressed': '.rar',
  'application/x-7z-compressed': '.7z',
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/svg+xml': '.svg',
  'image/x-icon': '.ico',
  'image/bmp': '.bmp',
  'image/tiff': '.tiff',
  'audio/mpeg': '.mp3',
  'audio/wav': '.wav',
  'audio/ogg': '.ogg',
  'audio/flac': '.flac',
  'video/mp4': '.mp4',
  'video/webm': '.webm',
  'video/quicktime': '.mov',
  'video/x-msvideo': '.avi',
  'application/msword': '.doc',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': '.docx',
  'application/vnd.ms-excel': '.xls',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': '.xlsx',
  'application/vnd.ms-powerpoint': '.ppt',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': '.pptx',
  'application/vnd.oasis.opendocument.text': '.odt',
  'application/vnd.oasis.opendocument.spreadsheet': '.ods',
  'application/vnd.oasis.opendocument.presentation': '.odp',
}

/**
 * Tests only the beginning, so "application/vnd.ms-excel" passes, and so does a type followed by
 * parameters.
 */
const BINARY_MIME =
  /^(image\/|audio\/|video\/|application\/(pdf|zip|gzip|octet-stream|msword|vnd\.(ms-|openxmlformats|oasis)))/

/**
 * The type must be followed directly by ";base64,", so a URL with further parameters doesn't
 * match. The payload may contain line breaks.
 */
const DATA_URL = /^data:([^;,]+);base64,([^]+)$/

export const isPdf = (bytes: Uint8Array): boolean =>
  Buffer.from(bytes.subarray(0, 5)).equals(Buffer.from('%PDF-'))

export function looksLikeBinary(bytes: Uint8Array): boolean {
  const sample = bytes.subarray(0, SAMPLE_SIZE)
  // Many programs write PDFs in letters only.
  if (sample.includes(0) || isPdf(sample)) return true
  // Bytes from 128 up are left out of both counts, so UTF-8 text in other scripts is judged by its
  // ASCII part alone.
  const ascii = sample.filter((byte) => byte < 128)
  const controls = ascii.filter((byte) => byte < 9 || (byte > 13 && byte < 32))
  // Of 100 ASCII bytes, 10 control characters still pass for text and 11 don't. Tab to carriage
  // return, 9 to 13, aren't counted, and empty input is text.
  return controls.length > ascii.length * MAX_CONTROL_SHARE
}

/** With its dot; empty for a kind that isn't known. */
export function detectExtensionFromMagic(bytes: Uint8Array): string {
  if (bytes.length < 8) return ''
  // Latin-1 gives one character per byte, so positions in the string are byte positions.
  const start = Buffer.from(bytes.subarray(0, 12)).toString('latin1')
  if (start.length === 12 && start.startsWith('RIFF')) return RIFF_FORMS[start.slice(8)] ?? ''
  const isStart = (signature: number[]) => signature.every((byte, i) => bytes[i] === byte)
  const extension = MAGIC_SIGNATURES.find(([signature]) => isStart(signature))?.[1] ?? ''
  // Office documents are zip archives too, so a zip start needs a closer look.
  return extension === '.zip' ? detectZipExtension(bytes) : extension
}

export function getMimeExtension(mimeType?: string | null, bytes?: Uint8Array): string {
  // "Image/PNG; q=1" is looked up as "image/png". A missing type becomes an empty key, which finds
  // nothing and leaves the choice to the bytes.
  const known = MIME_TO_EXT[mimeType?.toLowerCase().split(';')[0]!.trim() ?? '']
  return known ?? (bytes ? detectExtensionFromMagic(bytes) : '')
}

function isBinaryMime(mimeType: string): boolean {
  return BINARY_MIME.test(mimeType.toLowerCase().trim())
}

export interface Base64Binary {
  buffer: Buffer
  /** With its dot; may be empty. */
  ext: string
  /**
   * Set only for a data URL.
   */
  mimeType?: string
  source: 'data-url' | 'base64'
}

/** A file that a text carries whole. Tokens and signatures look alike, so that bare text has to begin as a file does. */
export function extractBase64Binary(text: string): Base64Binary | undefined {
  if (text.startsWith('data:')) return readDataUrl(text)
  if (text.length < MIN_BASE64_LENGTH) return undefined
  // 16 characters decode to 12 bytes, just what the RIFF check needs. Looking at these first
  // spares most long texts the full pattern and decoding.
  const isFile = detectExtensionFromMagic(Buffer.from(text.slice(0, 16), 'base64')) !== ''
  if (!isFile || !/^[A-Za-z0-9+/\r\n]+={0,2}\s*$/.test(text)) return undefined
  const buffer = Buffer.from(text, 'base64')
  // 256 characters give at most 192 bytes, and line breaks among them lower that, so the decoded
  // size is checked too.
  if (buffer.length < MIN_DECODED_SIZE) return undefined
  // Worked out again from the whole buffer, as 12 bytes may not tell what kind of zip it is.
  return { buffer, ext: detectExtensionFromMagic(buffer), source: 'base64' }
}

function readDataUrl(text: string): Base64Binary | undefined {
  // Without a match the type is empty, which the next line rejects.
  const [, mimeType = '', payload = ''] = DATA_URL.exec(text) ?? []
  if (!isBinaryMime(mimeType)) return undefined
  const buffer = Buffer.from(payload, 'base64')
  if (buffer.length < MIN_DECODED_SIZE) return undefined
  // A type such as "application/octet-stream" has no extension in the table, so the bytes are
  // asked.
  return { buffer, ext: getMimeExtension(mimeType, buffer), mimeType, source: 'data-url' }
}
