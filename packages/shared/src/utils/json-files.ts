import { createHash, randomUUID } from 'node:crypto'
import {
  closeSync,
  existsSync,
  fchmodSync,
  fsyncSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { isProcessRunning, processPlace } from './process-running'
import { readRegularFileSync } from './regular-files'
import { replaceFileSync } from './replace-file'
import { tellIfDiskIsFull } from './storage-problems'

/** Tells in a temporary file's name whose process number it has. */
const PLACE_SIGN = createHash('sha256').update(processPlace).digest('hex').slice(0, 4)

/** Some editors begin a file with a byte-order mark, which the JSON parser refuses. */
export function stripBom(text: string): string {
  return text.startsWith('\uFEFF') ? text.slice(1) : text
}

export function safeJsonParse(text: string): unknown {
  return JSON.parse(stripBom(text))
}

export function readJsonFileSync(path: string): unknown {
  return safeJsonParse(readRegularFileSync(path).toString())
}

/**
 * Replaces the file in one step: whoever reads it, even after a crash in the middle of the write, finds the old
 * content or the new one. An existing file keeps its mode; `mode` overrules that, for files that hold secrets. What
 * `beforeReplace` throws leaves the old content.
 */
export function atomicWriteFileSync(
  path: string,
  data: string | Uint8Array,
  options: { mode?: number; beforeReplace?: () => void } = {},
): void {
  const mode = options.mode ?? existingMode(path)
  // A name of its own, since several processes may save the same file at once.
  const temporary = `${path}.${process.pid}-${PLACE_SIGN}${randomUUID().slice(0, 4)}.tmp`
  try {
    const file = openSync(temporary, 'wx', mode ?? 0o666)
    try {
      // The mode given to open is cut by the process's umask.
      if (mode !== undefined) ifDriveCan(() => fchmodSync(file, mode))
      writeFileSync(file, data)
      // Without it, a power cut may leave the new name on an empty file.
      ifDriveCan(() => fsyncSync(file))
    } finally {
      closeSync(file)
    }
    options.beforeReplace?.()
    replaceFileSync(temporary, path)
  } catch (error) {
    try {
      rmSync(temporary, { force: true })
    } catch {
      // The error of the write is the one to report.
    }
    tellIfDiskIsFull(error)
    throw error
  }
}

/** No write takes longer. */
const LONGEST_WRITE_MS = 3_600_000

/** Deletes the temporary files of processes that were killed in the middle of a write: all, or those that begin so. */
export function removeLeftoversSync(folder: string, start = ''): void {
  for (const name of readdirSync(folder)) {
    if (!name.startsWith(start)) continue
    const [, pid, place] = /\.(\d+)-([0-9a-f]{4})[0-9a-f]{4}\.tmp$/.exec(name) ?? []
    if (!pid) continue
    const path = join(folder, name)
    // Nobody here can tell whether a container's process still runs.
    const isLeft = place === PLACE_SIGN ? !isProcessRunning(Number(pid)) : isOld(path)
    if (isLeft) rmSync(path, { force: true })
  }
}

function isOld(path: string): boolean {
  const stats = statSync(path, { throwIfNoEntry: false })
  return stats !== undefined && Date.now() - stats.mtimeMs > LONGEST_WRITE_MS
}

const CANNOT = ['EPERM', 'EINVAL', 'ENOSYS', 'ENOTSUP', 'EOPNOTSUPP']

/** Drives of other systems and machines may know no modes, or take no order to write at once: files are kept there too. */
export function passIfDriveCannot(error: unknown): void {
  if (!CANNOT.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
}

export function ifDriveCan(step: () => void): void {
  try {
    step()
  } catch (error) {
    passIfDriveCannot(error)
  }
}

function existingMode(path: string): number | undefined {
  const stats = statSync(path, { throwIfNoEntry: false })
  return stats?.isFile() ? stats.mode & 0o777 : undefined
}

/**
 * Renames a damaged file to a free name beside it, and gives that name. A store does this before it writes another
 * file in its place, so that what a person could still rescue is not lost.
 */
export function moveAsideSync(path: string): string {
  const aside = findNameAside(path)
  renameSync(path, aside)
  return aside
}

export function findNameAside(path: string): string {
  let aside = `${path}.damaged`
  for (let i = 2; existsSync(aside); i++) aside = `${path}.damaged-${i}`
  return aside
}
