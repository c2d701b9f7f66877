/*
 * Writes a smaller copy of an image beside the session's other data and leaves the original as it
 * is. Reading, resizing and writing share one try, so a failure in any of them is logged and gives
 * undefined, just as an image that can't be shrunk does, though that one leaves no log line.
 */
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { resizeImageForAPI } from '../../services/images/image-utilities'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** The path of a copy that a model takes, in the session's folder; nothing for what can't be made small enough. */
export async function resizeImageFile(
  { log }: SessionContext,
  { id, workspace }: ManagedSession,
  path: string,
  maxSizeBytes: number,
): Promise<string | undefined> {
  try {
    const bytes = await readRegularFile(path)
    const resized = await resizeImageForAPI(bytes, { maxSizeBytes })
    if (!resized) return undefined
    const folder = join(getSessionPath(workspace.rootPath, id), 'tmp')
    // With recursive, a folder that is already there is no error.
    await mkdir(folder, { recursive: true })
    // The random part keeps a second copy of the same image from replacing the first, whose path
    // may still be in use.
    const copy = join(folder, `resized-${randomUUID()}.${resized.format === 'jpeg' ? 'jpg' : 'png'}`)
    await writeFile(copy, resized.buffer)
    log.info(`Image resized for Read: ${bytes.length} to ${resized.buffer.length} bytes`)
    return copy
  } catch (error) {
    log.error('Image resize failed:', error)
    return undefined
  }
}
