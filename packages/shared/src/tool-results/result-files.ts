/*
 * Names and writes the files that tool results are saved to, below the session folder. There are
 * two ways to deal with a taken name: `writeNewFile` moves on to a numbered one, while `saveOnce`
 * puts a hash of the contents in the name and keeps the file that is there. `saveBinaryResponse`
 * reports failures as a value, but `saveLargeResponse` and `saveOnce` throw, so their callers have
 * to catch.
 */
import { errorText } from '@lumet/core/error-text'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { atomicWriteFileSync } from '../utils/json-files'

const MAX_ATTEMPTS = 100

export interface SavedFile {
  path: string
  /**
   * The name really used, which can differ from the one asked for: `data-1.bin` instead of
   * `data.bin`.
   */
  filename: string
}

export type FileDownloadResult =
  | (SavedFile & { type: 'file_download'; mimeType: string | null; size: number; sizeHuman: string })
  | { type: 'file_download_error'; error: string }

/**
 * The order matters: runs of underscores shrink to one first, so that removing a single one at
 * each end is enough. `mcp__files__read` becomes `mcp_files_read`, and a name of nothing but
 * forbidden characters becomes empty.
 */
export function sanitizeFilename(name: string): string {
  return name
    .replace(/[/\\:*?"<>|]/g, '_')
    .replace(/\s+/g, '_')
    .replace(/_+/g, '_')
    .replace(/^_|_$/g, '')
    .slice(0, 200)
}

export function formatByteSize(size: number): string {
  // Each unit spans ten powers of two: 1536 has a log2 of about 10.6, so unit 1 and "1.5 KB". Zero
  // is set apart because its logarithm is minus infinity, and the cap keeps larger sizes in GB.
  const unit = Math.min(size > 0 ? Math.floor(Math.log2(size) / 10) : 0, 3)
  return `${(size / 1024 ** unit).toFixed(unit && 1)} ${['B', 'KB', 'MB', 'GB'][unit]}`
}

/** To the second, for names that people read; to the millisecond, for those of which many come at once. */
export function fileTimestamp(precision: 'second' | 'millisecond'): string {
  const time = new Date().toISOString().replace(/[:.]/g, '-')
  return time.slice(0, precision === 'second' ? 19 : 23)
}

/** Never over another file: the name gets a number where it is taken. Throws when it can't be written. */
export function writeNewFile(folder: string, name: string, data: string | Uint8Array): SavedFile {
  // A dot in first place starts no extension, so a second `.env` becomes `.env-1`.
  const dot = name.lastIndexOf('.')
  const [stem, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
  for (let i = 0; i < MAX_ATTEMPTS; i++) {
    const filename = i === 0 ? name : `${stem}-${i}${extension}`
    const path = join(folder, filename)
    try {
      // `wx` checks and creates in one step, so two writers can't both get the same name.
      writeFileSync(path, data, { flag: 'wx' })
      return { path, filename }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
  // `saveBinaryResponse` looks for the leading "after " to build its sentence, so keep the two in
  // step.
  throw new Error(`after ${MAX_ATTEMPTS} attempts - too many collisions`)
}

/** Equal contents are one file, so that whoever reads the same again fills no disk. */
export function saveOnce(folder: string, name: string, bytes: Uint8Array, extension: string) {
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  const filename = `${name}_${sha256.slice(0, 16)}${extension}`
  const path = join(folder, filename)
  mkdirSync(folder, { recursive: true })
  // A file of this name is taken to hold the same bytes and is not compared. The name carries 16
  // hex digits of the hash, the return value all 64.
  if (!existsSync(path)) atomicWriteFileSync(path, bytes)
  return { path, filename, sha256 }
}

/** Into the session's downloads. */
export function saveBinaryResponse(
  sessionPath: string,
  name: string,
  bytes: Uint8Array,
  mimeType: string | null,
): FileDownloadResult {
  const folder = join(sessionPath, 'downloads')
  try {
    mkdirSync(folder, { recursive: true })
  } catch (error) {
    return {
      type: 'file_download_error',
      error: `Failed to create downloads directory: ${errorText(error)}`,
    }
  }
  try {
    const size = bytes.length
    const saved = writeNewFile(folder, name, bytes)
    return { type: 'file_download', ...saved, mimeType, size, sizeHuman: formatByteSize(size) }
  } catch (error) {
    const text = errorText(error)
    return {
      type: 'file_download_error',
      error: text.startsWith('after ') ? `Failed to save file ${text}` : `Failed to save file: ${text}`,
    }
  }
}

/** Into the session's long results. */
export function saveLargeResponse(sessionPath: string, name: string, text: string) {
  const folder = join(sessionPath, 'long_responses')
  mkdirSync(folder, { recursive: true })
  const { path, filename } = writeNewFile(folder, name, text)
  return { absolutePath: path, relativePath: `long_responses/${filename}` }
}
