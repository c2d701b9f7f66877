/*
 * Reads and writes images in a workspace folder by relative path. Both directions first pass the
 * path through the same check, each with its own list of extensions. Writing then tests the
 * content, shrinks raster images through the processor it is given, and last of all clears away
 * icons of other types.
 */
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { existsSync } from 'node:fs'
import { readdir, rm, writeFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { getMimeType } from '@lumet/shared/utils/file-attachments'
import { isPathWithinDirectoryForCreation } from '@lumet/shared/utils/path-containment'
import type { ImageProcessor } from '../runtime/platform-services'

const WRITABLE = ['.svg', '.png', '.jpg', '.jpeg', '.webp', '.gif']
const READABLE = ['.svg', '.png', '.jpg', '.jpeg', '.webp', '.ico', '.gif']
const MAX_EDGE = 256
const NO_IMAGE = 'The file is no readable image'

/** An SVG as its text, any other image as a data URL; null when there is none. */
export async function readWorkspaceImage(rootPath: string, relativePath: string): Promise<string | null> {
  const path = toImagePath(rootPath, relativePath, READABLE)
  if (!existsSync(path)) return null
  if (extname(path).toLowerCase() === '.svg') return (await readRegularFile(path)).toString()
  return `data:${getMimeType(path)};base64,${(await readRegularFile(path)).toString('base64')}`
}

/** Raster images are kept small. The workspace has one icon: a new one replaces those of other types. */
export async function writeWorkspaceImage(
  rootPath: string,
  relativePath: string,
  image: { base64: string; mimeType: string },
  processor: ImageProcessor,
): Promise<void> {
  const path = toImagePath(rootPath, relativePath, WRITABLE)
  // Decoding base64 skips invalid characters instead of throwing, so broken input is noticed in
  // the content checks below.
  const bytes = Buffer.from(image.base64, 'base64')
  const isDrawing = image.mimeType === 'image/svg+xml' || path.toLowerCase().endsWith('.svg')
  if (isDrawing && !/<svg\b/i.test(bytes.toString('utf8'))) throw new Error(NO_IMAGE)
  // The shrinking is awaited before writeFile starts, so an unreadable image leaves the old file
  // untouched.
  await writeFile(path, isDrawing ? bytes : await shrink(bytes, processor))
  const name = basename(path)
  if (!name.startsWith('icon.')) return
  const others = (await readdir(rootPath)).filter((other) => other.startsWith('icon.') && other !== name)
  // One icon that can't be removed neither stops the others nor fails a write that is already
  // done.
  await Promise.allSettled(others.map((other) => rm(join(rootPath, other))))
}

function toImagePath(rootPath: string, relativePath: string, allowed: string[]): string {
  // Refuses two dots anywhere, so a plain name such as a..b.png fails too.
  if (relativePath.includes('..')) throw new Error('Invalid path: directory traversal not allowed')
  const extension = extname(relativePath).toLowerCase()
  if (!allowed.includes(extension)) {
    throw new Error(`Invalid file type: ${extension}. Allowed: ${allowed.join(', ')}`)
  }
  const path = join(rootPath, relativePath)
  if (!isPathWithinDirectoryForCreation(path, rootPath)) {
    throw new Error('Invalid path: outside workspace directory')
  }
  return path
}

async function shrink(bytes: Buffer, processor: ImageProcessor): Promise<Buffer> {
  const size = await processor.getMetadata(bytes).catch(() => null)
  if (!size) throw new Error(NO_IMAGE)
  // The longer edge decides: 256 by 200 comes back byte for byte, 512 by 128 goes to the
  // processor.
  if (Math.max(size.width, size.height) <= MAX_EDGE) return bytes
  return processor.process(bytes, { resize: { width: MAX_EDGE, height: MAX_EDGE } })
}
