import { constants } from 'node:fs'
import { open } from 'node:fs/promises'

/** Reads no pipe, which would block this process's file access, and no device, which may never end. */
export async function readRegularFile(path: string): Promise<Buffer> {
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  try {
    if (!(await file.stat()).isFile()) throw new Error(`${path} is not a regular file`)
    return await file.readFile()
  } finally {
    await file.close()
  }
}
