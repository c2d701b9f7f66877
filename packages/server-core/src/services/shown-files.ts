import type { ShownFile } from '@lumet/shared/sessions/message-types'
import { SHOWN_FILES_FOLDER } from '@lumet/shared/sessions/session-folders'
import { isPathWithinDirectoryForCreation } from '@lumet/shared/utils/path-containment'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { replaceFile } from '@lumet/shared/utils/replace-file'
import { createHash, randomUUID } from 'node:crypto'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

// Scripts write the next figures under the same names, and an answer shall go on showing those that it was about.

const MAX_COPY_BYTES = 20 * 2 ** 20

/** A file that was changed less long ago may still be written, as by a script in the background. */
const REST_MS = 1000
const MAX_TRIES = 10

type Copied = Omit<ShownFile, 'place'>

/** `path` is the one that an answer names, `realPath` the one behind it. */
export async function copyShownFile(path: string, realPath: string, sessionFolder: string): Promise<Copied> {
  for (let i = 0; i < MAX_TRIES; i++) {
    const { size, mtimeMs: modifiedAt } = await stat(realPath)
    if (size > MAX_COPY_BYTES) throw new Error(`${path} is too large to be copied`)
    if (Math.abs(Date.now() - modifiedAt) < REST_MS) {
      await wait(REST_MS)
      continue
    }
    const content = await readRegularFile(realPath)
    if (!(await isAsBefore(realPath, { size, modifiedAt }))) continue
    return { path, size, modifiedAt, copy: await storeCopy(content, basename(path), sessionFolder) }
  }
  throw new Error(`${path} is still being written`)
}

/**
 * What somebody corrects and saves in the copy that a chat keeps of an attached file would miss their own file, and go with
 * the chat. They get a read-only one, and agents go on with the chat's.
 */
export async function copyAttachedFile(path: string): Promise<string> {
  const sessionFolder = dirname(dirname(path))
  return join(sessionFolder, await storeCopy(await readRegularFile(path), basename(path), sessionFolder))
}

/** Equal ones are one. */
async function storeCopy(content: Buffer, name: string, sessionFolder: string): Promise<string> {
  const digest = createHash('sha256').update(content).digest('hex').slice(0, 32)
  const copy = [SHOWN_FILES_FOLDER, digest, name].join('/')
  const copyPath = join(sessionFolder, copy)
  const folder = dirname(copyPath)
  // In a chat that came from elsewhere, a link may stand there, and lead to the user's own files.
  if (!isPathWithinDirectoryForCreation(copyPath, sessionFolder)) {
    throw new Error(`${copyPath} leads out of the chat's folder`)
  }
  // One by one: a session that was deleted meanwhile must not get its folder back.
  for (const each of [dirname(folder), folder]) await mkdir(each).catch(() => {})
  const known = await stat(copyPath).catch(() => undefined)
  if (known?.size === content.length) return copy
  // Two may write it at once, as after a double click.
  const temporary = join(folder, randomUUID())
  try {
    // Read-only: what somebody corrected there, having opened it from the answer, would miss their own file.
    await writeFile(temporary, content, { mode: 0o444 })
    await replaceFile(temporary, copyPath)
  } catch (error) {
    // Half a copy would keep the last room of a full disk from the chat itself.
    await rm(temporary, { force: true })
    throw error
  }
  return copy
}

/** `check` gives the real path of one that may be read, and raises for others. */
export async function findShownFile(
  { path, copy, ...before }: ShownFile,
  sessionFolder: string,
  check: (path: string) => Promise<string>,
): Promise<string | null> {
  const isThere = async (each: string, test: (realPath: string) => Promise<unknown>): Promise<boolean> => {
    try {
      return Boolean(await test(await check(each)))
    } catch {
      return false
    }
  }
  if (await isThere(path, (realPath) => isAsBefore(realPath, before))) return path
  const copyPath = join(sessionFolder, copy)
  return (await isThere(copyPath, stat)) ? copyPath : null
}

async function isAsBefore(path: string, before: Pick<ShownFile, 'size' | 'modifiedAt'>): Promise<boolean> {
  const { size, mtimeMs } = await stat(path)
  return size === before.size && mtimeMs === before.modifiedAt
}
