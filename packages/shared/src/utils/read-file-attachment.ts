import { cutText } from '@lumet/core/cut-text'
import { decodeText } from '@lumet/core/decode-text'
import { readFileSync, statSync } from 'node:fs'
import { basename } from 'node:path'
import { getFileType, getMimeType, type FileAttachment } from './file-attachments'
import { expandPath } from './paths'

export const MAX_FILE_SIZE = 20 * 1024 * 1024
export const MAX_TEXT_SIZE = 100 * 1024

/** Nothing when the file can't be read; raises only for one that is too large, with a message for the user. */
export function readFileAttachment(givenPath: string, maxSize = MAX_FILE_SIZE): FileAttachment | undefined {
  const path = expandPath(givenPath)
  const name = basename(path)
  const stats = unlessItFails(() => statSync(path))
  if (!stats?.isFile()) return undefined
  const { size } = stats
  if (size > maxSize) {
    const [actual, most] = [size, maxSize].map((bytes) => `${Math.round(bytes / 1024 / 1024)}MB`)
    throw new Error(`File too large: ${name} (${actual} > ${most} limit)`)
  }
  const content = unlessItFails(() => readFileSync(path))
  if (!content) return undefined
  const type = getFileType(path)
  const file = { type, path, name, mimeType: getMimeType(path), size }
  const base64 = content.toString('base64')
  if (type !== 'text') return { ...file, base64 }
  // Of a long text only the beginning is shown: a character has four bytes at most.
  const isCut = content.length > 4 * MAX_TEXT_SIZE
  const text = cutLongText(decodeText(content.subarray(0, 4 * MAX_TEXT_SIZE), { isCut }), size)
  // Whoever stores it again keeps the file as it was.
  return Buffer.from(text).equals(content) ? { ...file, text } : { ...file, text, base64 }
}

function cutLongText(text: string, size: number): string {
  if (size <= MAX_TEXT_SIZE) return text
  return `${cutText(text, MAX_TEXT_SIZE)}\n\n[File truncated - showing first 100KB of ${Math.round(size / 1024)}KB]`
}

function unlessItFails<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}
