/*
 * Encrypts and decrypts files with AES-128 in ECB mode and carries the encrypted bytes to and from
 * a media store over HTTP. An upload takes bytes that encryptFile has already encrypted and gives
 * the reference from a response header. A download takes a reference and the key as text, and is
 * tried once, while an upload goes through retryWithBackoff.
 */
import { readLimited } from '@lumet/shared/utils/read-limited'
import { createCipheriv, createDecipheriv } from 'node:crypto'
import { retryWithBackoff, WeixinApiError } from './api-error'
import { API_TIMEOUT_MS, readCodes } from './bot-api'

const CIPHER = 'aes-128-ecb'

/** The key of a received file. Some senders write its 16 bytes as Base64, others their hexadecimal text. */
export function parseAesKey(text: string): Buffer {
  // Base64 of the raw key gives 16 bytes, which are the key. Base64 of its hex text gives 32
  // bytes, each the character of one digit, so they are decoded a second time.
  const decoded = Buffer.from(text, 'base64')
  if (decoded.length === 16) return decoded
  const hex = decoded.toString('latin1')
  if (/^[0-9a-f]{32}$/i.test(hex)) return Buffer.from(hex, 'hex')
  throw new Error(`Invalid aes_key: expected 16 raw bytes or 32 hex chars, got ${decoded.length} bytes`)
}

export function encryptFile(content: Uint8Array, key: Uint8Array): Buffer<ArrayBuffer> {
  // ECB takes no initialization vector, hence null. The default padding adds 1 to 16 bytes: 12
  // bytes become 16, and 16 become 32.
  const cipher = createCipheriv(CIPHER, key, null)
  return Buffer.concat([cipher.update(content), cipher.final()])
}

export async function downloadAndDecrypt(
  storeUrl: string,
  reference: string,
  keyText: string,
): Promise<Buffer> {
  const url = `${storeUrl}/c2c/download?encrypted_query_param=${encodeURIComponent(reference)}`
  const response = await fetch(url, { signal: AbortSignal.timeout(API_TIMEOUT_MS) })
  if (!response.ok) throw new Error(`CDN download failed: HTTP ${response.status}`)
  const encrypted = await readLimited(response)
  const decipher = createDecipheriv(CIPHER, parseAesKey(keyText), null)
  return Buffer.concat([decipher.update(encrypted), decipher.final()])
}

/** Gives the reference under which the file can be downloaded. `target` is what `getUploadUrl` gave. */
export async function uploadToCdn(
  storeUrl: string,
  target: string,
  fileKey: string,
  encrypted: Uint8Array<ArrayBuffer>,
): Promise<string> {
  const url = buildUploadUrl(storeUrl, target, fileKey)
  // The address is built before the retries, so a refused target fails at once. Each attempt gets
  // a time limit of its own.
  return retryWithBackoff(async () => {
    const response = await fetch(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/octet-stream' },
      body: encrypted,
      signal: AbortSignal.timeout(API_TIMEOUT_MS),
    })
    const { status } = response
    if (!response.ok) {
      const { ret, errcode, errmsg } = await readCodes(response)
      const reason = errmsg ? ` — ${errmsg}` : ''
      throw new WeixinApiError(`CDN upload failed: HTTP ${status}${reason}`, status, ret, errcode)
    }
    await response.body?.cancel()
    const reference = response.headers.get('x-encrypted-param')
    if (!reference)
      throw new WeixinApiError('CDN upload succeeded but missing x-encrypted-param header', status)
    return reference
  })
}

function buildUploadUrl(storeUrl: string, target: string, fileKey: string): string {
  if (/^http:\/\//i.test(target)) throw new Error('CDN upload URL must use HTTPS')
  // A target that is no web address becomes a parameter of the store's own upload address. A full
  // address is used as it stands, without fileKey, if its host and port are the store's.
  if (!/^https:\/\//i.test(target))
    return `${storeUrl}/c2c/upload?encrypted_query_param=${encodeURIComponent(target)}&filekey=${encodeURIComponent(fileKey)}`
  const { host } = new URL(target)
  if (host !== new URL(storeUrl).host) throw new Error(`CDN upload URL has unexpected host: ${host}`)
  return target
}
