/*
 * Turns icon files into data URLs, with a limit on their size. The synchronous way reads the file
 * as it is; the asynchronous one first looks for a small copy beside the file, makes one with the
 * given resizer when there is none or it is out of date, and falls back to the synchronous way
 * when it can't resize. Failures to read end as undefined, not as an exception.
 */
import { readRegularFile, readRegularFileSync } from '../utils/regular-files'
import { statSync } from 'node:fs'
import { stat, writeFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { ICON_EXTENSIONS } from './icon-values'

const THUMBNAIL_SIZE = 32
const MAX_FILE_SIZE = 50 * 1024

const UNUSUAL_MIME_TYPES: Record<string, string> = {
  '.svg': 'image/svg+xml',
  '.jpg': 'image/jpeg',
  '.ico': 'image/x-icon',
}

/** Gives a PNG that fits a square of the size, if it can. */
export type IconResizer = (image: Buffer, size: number) => Promise<Buffer | undefined>

function toDataUrl(extension: string, content: Buffer): string | undefined {
  const mimeType = UNUSUAL_MIME_TYPES[extension] ?? `image/${extension.slice(1)}`
  // The limit of 51,200 bytes counts the file's content; base64 makes the URL about a third
  // longer.
  return content.length > MAX_FILE_SIZE ? undefined : `data:${mimeType};base64,${content.toString('base64')}`
}

function getIconExtension(path: string): string | undefined {
  const extension = extname(path).toLowerCase()
  return ICON_EXTENSIONS.includes(extension) ? extension : undefined
}

/** An icon file as a URL that can be shown anywhere; nothing when it is no icon, too large or gone. */
export function encodeIconToDataUrl(path: string | undefined): string | undefined {
  // A data URL is passed through as it is, and an empty path becomes undefined.
  if (!path || path.startsWith('data:')) return path || undefined
  const extension = getIconExtension(path)
  try {
    // Asks for the size first, so that a large file is not read just to be turned down.
    if (!extension || statSync(path).size > MAX_FILE_SIZE) return undefined
    return toDataUrl(extension, readRegularFileSync(path))
  } catch {
    return undefined
  }
}

/** Also takes large pictures, of which a small copy is kept beside the file. */
export async function encodeIconToDataUrlAsync(
  path: string | undefined,
  { resize }: { resize?: IconResizer } = {},
): Promise<string | undefined> {
  const extension = path && getIconExtension(path)
  if (!path || !extension || extension === '.svg' || !resize) return encodeIconToDataUrl(path)
  // 'icon.jpg' gets 'icon.thumb.png'; the cut works for '.JPG' too, since lower case keeps the
  // length.
  const thumbnailPath = `${path.slice(0, -extension.length)}.thumb.png`
  try {
    const thumbnail = await readThumbnail(path, thumbnailPath)
    if (thumbnail) return toDataUrl('.png', thumbnail)
    const resized = await resize(await readRegularFile(path), THUMBNAIL_SIZE)
    if (!resized) return encodeIconToDataUrl(path)
    // A copy that can't be written costs only another resize next time.
    await writeFile(thumbnailPath, resized).catch(() => {})
    return toDataUrl('.png', resized)
  } catch {
    return undefined
  }
}

async function readThumbnail(path: string, thumbnailPath: string): Promise<Buffer | undefined> {
  // Outside the try on purpose: when the icon is gone this throws to the caller, so a leftover
  // copy is not shown.
  const icon = await stat(path)
  try {
    const thumbnail = await stat(thumbnailPath)
    // The await keeps a failed read inside this try, which leads to a new copy.
    return thumbnail.mtimeMs >= icon.mtimeMs ? await readRegularFile(thumbnailPath) : undefined
  } catch {
    return undefined
  }
}
