/*
 * Reads a text file, or a range of its lines, for a prompt to a model. Cheap checks on path, kind,
 * range and size come first, so that a refused file is never loaded; then readText decodes the
 * content and rejects binary or blank text. A whole file with too many lines is refused with an
 * outline of its sections, from which a range can be chosen. Failures are thrown as errors whose
 * text names the remedy where there is one.
 */
import { decodeText } from '@lumet/core/decode-text'
import { existsSync, statSync } from 'node:fs'
import { basename, extname, resolve } from 'node:path'
import * as z from 'zod'
import { isKeyFile } from '@lumet/shared/config/key-files'
import { showsProcesses } from '@lumet/shared/dadud/policy/process-secrets'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { outlineLines } from './file-outline'

/**
 * Holds for whole files and for ranges with both ends given.
 */
const MAX_FILE_LINES = 2000
const MAX_FILE_BYTES = 500_000
/** A range is cut from the whole file, which has to fit into memory for that. */
const MAX_BYTES_WITH_RANGE = 100_000_000
const BINARY_PROBE_LENGTH = 8192
const IMAGE_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.gif', '.webp']

const lineNumber = (description: string) => z.int().min(1).optional().describe(description)

export const AttachmentSchema = z.union([
  z.string().describe('Simple file path'),
  z
    .object({
      path: z.string().describe('File path'),
      startLine: lineNumber('First line to include (1-indexed)'),
      endLine: lineNumber('Last line to include (1-indexed)'),
    })
    .describe('File path with optional line range for large files'),
])

export interface AttachedText {
  name: string
  text: string
  bytes: number
}

/** The text of a file, or of a range of its lines. What it throws tells the model how to ask better. */
export async function processAttachment(
  attachment: z.infer<typeof AttachmentSchema>,
  folder: string,
): Promise<AttachedText> {
  const { path, startLine, endLine } =
    typeof attachment === 'string'
      ? { path: attachment, startLine: undefined, endLine: undefined }
      : attachment
  // One end is enough for a range; the other then defaults to the first or last line of the file.
  const hasRange = startLine !== undefined || endLine !== undefined
  // A relative path is taken from the folder, while an absolute one stands as it is.
  const fullPath = resolve(folder, path)
  const name = basename(path)
  // An empty path would resolve to the folder itself, which exists, so it has to be caught
  // separately.
  if (!path || !existsSync(fullPath)) throw new Error(`File not found: ${path}`)
  // This has to come before any reading, so that nothing of such a file gets into a prompt. Links
  // are followed for the second check because the target decides what is shown.
  if (isKeyFile(fullPath) || showsProcesses(followLinks(fullPath)))
    throw new Error(`"${name}" may hold keys or passwords, which are not passed on.`)
  const info = statSync(fullPath)
  if (info.isDirectory()) {
    throw new Error(`"${name}" is a directory, not a file. Use Glob to find files in directories.`)
  }
  if (IMAGE_EXTENSIONS.includes(extname(name).toLowerCase())) {
    throw new Error('Image attachments are not supported. Use text files only.')
  }
  if (startLine !== undefined && endLine !== undefined) {
    if (startLine > endLine) {
      throw new Error(`startLine (${startLine}) cannot be greater than endLine (${endLine})`)
    }
    const count = endLine - startLine + 1
    if (count > MAX_FILE_LINES) {
      throw new Error(
        `Line range too large (${count} lines, max ${MAX_FILE_LINES}). Reduce the range or split into multiple calls.`,
      )
    }
  }
  const rangeHint = `Use a line range to select a portion:\n  { path: "${path}", startLine: 1, endLine: 500 }`
  const kilobytes = Math.round(info.size / 1024)
  // The size on disk decides before the content is read. A range gets the higher limit, as its
  // file may be far larger than the part that is passed on.
  if (info.size > (hasRange ? MAX_BYTES_WITH_RANGE : MAX_FILE_BYTES)) {
    const limit = `max ${(hasRange ? MAX_BYTES_WITH_RANGE : MAX_FILE_BYTES) / 1000}KB`
    const tip = 'Tip: Try reading a smaller section first to understand the file structure.'
    throw new Error(`File too large (${kilobytes}KB, ${limit}).\n\n${rangeHint}\n\n${tip}`)
  }

  const text = await readText(fullPath, name)
  // The end of the last line begins no other one.
  const lines = text.replace(/\n$/, '').split('\n')
  if (hasRange) {
    const [first, last] = [startLine ?? 1, Math.min(endLine ?? lines.length, lines.length)]
    if (first > lines.length) {
      throw new Error(`startLine (${first}) exceeds file length (${lines.length} lines)`)
    }
    const part = lines.slice(first - 1, last).join('\n')
    const note = `[Lines ${first}-${last} of ${lines.length}]`
    // The bytes are those of the part alone, without the note about its lines.
    return { name, text: `${note}\n${part}`, bytes: Buffer.byteLength(part) }
  }
  // Few bytes can still be many lines, so this limit needs the text to be read and split first.
  if (lines.length > MAX_FILE_LINES) {
    const size = `${lines.length} lines, ${kilobytes}KB, max ${MAX_FILE_LINES} lines`
    throw new Error(`File too large (${size}).\n\n${rangeHint}\n\n${outlineLines(lines)}`)
  }
  // The text goes out as decoded, with its final line break; only the count of lines leaves that
  // out.
  return { name, text, bytes: Buffer.byteLength(text) }
}

/**
 * Wraps read errors in a message with the short name and keeps the first error as the cause.
 */
async function readText(path: string, name: string): Promise<string> {
  let text: string
  try {
    text = decodeText(await readRegularFile(path))
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    if (code === 'EACCES') {
      throw new Error(`Permission denied reading "${name}". Check file permissions.`, { cause: error })
    }
    throw new Error(`Failed to read file "${name}": ${message}`, { cause: error })
  }
  // A NUL character within the first 8192 characters marks the file as binary. It is looked for
  // after decoding, so that encodings which use zero bytes can still pass as text once decoded.
  if (text.slice(0, BINARY_PROBE_LENGTH).includes('\0')) {
    throw new Error(
      `"${name}" appears to be a binary file, not text. Only text files and images (png, jpg, gif, webp) are supported.`,
    )
  }
  if (!text.trim()) {
    throw new Error(`"${name}" is empty or contains only whitespace. Nothing to process.`)
  }
  return text
}
