import { errorText } from '@lumet/core/error-text'
import { isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import { constants } from 'node:fs'
import { lstat, mkdir, open, realpath } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { getChannelFilesFolder } from '../media/inbound-files'
import { MAX_MEDIA_BYTES } from '@lumet/shared/utils/read-limited'
import { findCodeRanges } from './markdown-fences'

/** Takes the marks "[IMAGE: path]" out of a text, but for those in code. */
export function parseOutboundMediaMarkers(text: string): { text: string; images: string[] } {
  const ranges = findCodeRanges(text)
  const images: string[] = []
  const cleaned = text.replace(/\[IMAGE:([^\]]+)\]/gi, (marker, written: string, position: number) => {
    const path = written.trim()
    if (!path || ranges.some(([start, end]) => position >= start && position < end)) return marker
    images.push(path)
    return ''
  })
  return { text: cleaned.replace(/\n{3,}/g, '\n\n').trim(), images }
}

/**
 * Reads an image that the agent names. Somebody in the chat may have talked the agent into naming it, so only what
 * lies among the files of the chats leaves the machine.
 */
export async function readOutboundMedia(
  path: string,
  cwd: string,
): Promise<{ content: Buffer; name: string }> {
  const real = await realpath(resolve(cwd, path))
  if (!isPathInsideOrEqual(await ensureDirectoryRealpath(getChannelFilesFolder()), real))
    throw new Error('Media path outside allowed outbound directory')
  // Without waiting for whoever would write into a pipe.
  const file = await open(
    real,
    constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0),
  )
  try {
    const stats = await file.stat()
    if (!stats.isFile()) throw new Error(`Not a regular file: ${basename(path)}`)
    if (stats.size > MAX_MEDIA_BYTES) throw new Error(`Media file too large: ${stats.size} bytes`)
    return { content: await file.readFile(), name: basename(real) }
  } finally {
    await file.close()
  }
}

async function ensureDirectoryRealpath(folder: string): Promise<string> {
  try {
    await mkdir(folder, { recursive: true, mode: 0o700 })
    if (!(await lstat(folder)).isDirectory()) throw new Error('not a safe directory')
    return await realpath(folder)
  } catch (error) {
    throw new Error(`Cannot prepare outbound media directory ${folder}: ${errorText(error)}`, {
      cause: error,
    })
  }
}
