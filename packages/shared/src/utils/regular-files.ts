import { closeSync, constants, fstatSync, openSync, readFileSync, statSync, type Stats } from 'node:fs'
import { open, stat } from 'node:fs/promises'

// For files that others put there: a pipe would block this process, and a device may never end.

/** Opening a pipe waits for its other end, unless told not to. */
const READ = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

/** To add to a file, and to read its end. Not through a link, which may lead to any file of the user's. */
export const APPEND = constants.O_APPEND | constants.O_CREAT | constants.O_RDWR | (constants.O_NOFOLLOW ?? 0)

export async function readRegularFile(path: string): Promise<Buffer> {
  const file = await open(path, READ)
  try {
    assertRegular(await file.stat(), path)
    return await file.readFile()
  } finally {
    await file.close()
  }
}

export function readRegularFileSync(path: string): Buffer {
  const file = openRegularFileSync(path)
  try {
    return readFileSync(file)
  } finally {
    closeSync(file)
  }
}

/** For reading; whoever opens it closes it. */
export function openRegularFileSync(path: string): number {
  const file = openWithoutWaitingSync(path)
  try {
    assertRegularSync(file, path)
    return file
  } catch (error) {
    closeSync(file)
    throw error
  }
}

/** For a reader of many files, which looks closer only at those that are not as expected. */
export function openWithoutWaitingSync(path: string): number {
  return openSync(path, READ)
}

export function assertRegularSync(file: number, path: string): void {
  assertRegular(fstatSync(file), path)
}

/** For readers that take a path. */
export async function checkRegularFile(path: string): Promise<void> {
  assertRegular(await stat(path), path)
}

function assertRegular(stats: Stats, path: string): void {
  if (!stats.isFile()) throw new Error(`${path} is not a regular file`)
}

/**
 * Before something new takes the file's place. Unlike `existsSync`, it takes none for missing that can't be looked at now,
 * as on a drive that fails for a moment.
 */
export function isAbsent(path: string): boolean {
  try {
    return statSync(path, { throwIfNoEntry: false }) === undefined
  } catch (error) {
    // A file stands in its folder's place.
    return (error as NodeJS.ErrnoException).code === 'ENOTDIR'
  }
}

export function isFolder(path: string): boolean {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}
