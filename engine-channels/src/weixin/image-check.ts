/*
 * Decides whether a named image may be sent, going from the name to the content: extension, real
 * path, kind and size, folder, and at last the first bytes. Each failed check throws, so a path
 * that comes back has passed them all. The file is opened only after its folder was accepted.
 */
import { isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import { open, realpath, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { extname, resolve } from 'node:path'
import { detectImageMime } from '@lumet/shared/utils/image-mime'

const TYPE_OF_EXTENSION: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
}
const MAX_IMAGE_SIZE = 20 * 1024 * 1024

export function requireImageType(content: Uint8Array): string {
  const type = detectImageMime(content)
  if (!type) throw new Error('Unrecognized image format: magic bytes do not match any supported type')
  return type
}

/**
 * Gives the real path of an image that the agent names. Somebody in the chat may have talked the agent into naming
 * it, so only images leave the machine, and only from the workspace or from folders for temporary files.
 */
export async function validateImagePath(path: string, workspaceFolders: string[] = []): Promise<string> {
  const absolute = resolve(path)
  // Taken from the path as given, not from where a link leads: a link photo.png to a JPEG fails
  // the type check at the end.
  const extension = extname(path).toLowerCase()
  const expected = TYPE_OF_EXTENSION[extension]
  if (!expected) throw new Error(`Image extension not allowed: ${extension} (path: ${absolute})`)
  // Links are resolved before the folder check, so a link in the workspace to a file outside it is
  // judged by where it leads.
  const real = await realpath(absolute).catch(() => {
    throw new Error(`Image file not found: ${absolute}`)
  })
  const stats = await stat(real)
  if (!stats.isFile()) throw new Error(`Not a regular file: ${real}`)
  if (stats.size > MAX_IMAGE_SIZE)
    throw new Error(`Image too large: ${stats.size} bytes (max ${MAX_IMAGE_SIZE})`)
  const folders = await findAllowedFolders(workspaceFolders)
  if (!folders.some((folder) => isPathInsideOrEqual(folder, real)))
    throw new Error(
      `Image path outside allowed directories: ${real}. Allowed directories: ${folders.join(', ')}`,
    )
  const type = requireImageType(await readStart(real))
  if (type !== expected)
    throw new Error(`Image type mismatch: ext=${extension} expects ${expected} but got ${type}`)
  return real
}

async function findAllowedFolders(workspaceFolders: string[]): Promise<string[]> {
  const temporary = ['/tmp', tmpdir()]
  // Folders are resolved like the image, or a /tmp that is itself a link would not match. Those
  // that can't be resolved drop out, and the set removes doubles.
  const real = await Promise.all(
    [...temporary, ...workspaceFolders].map((folder) => realpath(folder).catch(() => undefined)),
  )
  return [...new Set(real.filter((folder) => folder !== undefined))]
}

async function readStart(path: string): Promise<Uint8Array> {
  const file = await open(path)
  try {
    // A file shorter than 16 bytes fills only a part of the buffer; the zeros after it are cut
    // off.
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(16), length: 16 })
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}
