import { randomUUID } from 'node:crypto'
import { closeSync, mkdirSync, openSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { getProcessStart, isHolderRunning, processPlace } from './process-running'
import { sleepSync } from './sleep-sync'

const LONGEST_WORK_MS = 5000
/** A drive may hold up whoever works on it: what they write in the end would undo what others did meanwhile. */
const LONGEST_DELAY_MS = 30_000
const LONGEST_DELETION_MS = 1000
const RETRY_MS = 1000
/** A server that keeps the files may have another time. */
const LARGEST_SKEW_MS = 60_000

const held = new Set<string>()
/** What this process wrote into locks that it has let go and could not take away. */
const unreleased = new Set<string>()
const ownStart = getProcessStart(process.pid)

/**
 * Keeps other processes out while this one reads, changes and writes a file, so that none puts back what it read
 * before another's change. The work may lock the same file again. It must be short: everybody waits for it.
 */
export function withFileLockSync<T>(path: string, work: () => T): T {
  const lock = `${path}.lock`
  if (held.has(lock)) return work()
  mkdirSync(dirname(path), { recursive: true })
  const release = acquire(lock)
  held.add(lock)
  try {
    return work()
  } finally {
    held.delete(lock)
    release()
  }
}

function acquire(lock: string): () => void {
  for (;;) {
    const owner = `${process.pid} ${randomUUID()} ${processPlace} ${Date.now()} ${ownStart}`
    if (createLock(lock, owner)) return () => release(lock, owner)
    if (!removeAbandoned(lock)) sleepSync(5)
  }
}

function release(lock: string, owner: string): void {
  try {
    if (readFileSync(lock, 'utf8') === owner) rmSync(lock, { force: true })
    unreleased.delete(owner)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return
    // The work is done all the same, and nobody is to wait for long because the drive failed.
    unreleased.add(owner)
    setTimeout(() => release(lock, owner), RETRY_MS).unref()
  }
}

/** False when it is taken. */
function createLock(lock: string, owner: string): boolean {
  const file = openNew(lock)
  if (file === undefined) return false
  try {
    writeFileSync(file, owner)
    return true
  } catch (error) {
    // On a full disk the name is there all the same, and everybody would wait for it.
    rmSync(lock, { force: true })
    throw error
  } finally {
    closeSync(file)
  }
}

function openNew(path: string): number | undefined {
  for (const end = Date.now() + LONGEST_DELETION_MS; ; sleepSync(5)) {
    try {
      return openSync(path, 'wx')
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException
      if (code === 'EEXIST') return undefined
      // Windows refuses a name for as long as another process is still deleting it, and all names in a read-only folder.
      if (process.platform !== 'win32' || code !== 'EPERM' || Date.now() > end) throw error
    }
  }
}

/** A process that was killed leaves its lock behind. */
function removeAbandoned(lock: string): boolean {
  if (!isAbandoned(lock)) return false
  // One process at a time: a second one would remove the lock that somebody has made since.
  const removal = `${lock}.removal`
  if (!createLock(removal, '')) {
    if (isAbandoned(removal)) rmSync(removal, { force: true })
    return false
  }
  try {
    if (isAbandoned(lock)) rmSync(lock, { force: true, recursive: true })
    return true
  } catch (error) {
    // Windows refuses while another process has it open. Elsewhere it is refused for good, as in a read-only folder.
    if (process.platform === 'win32') return false
    throw error
  } finally {
    rmSync(removal, { force: true })
  }
}

function isAbandoned(lock: string): boolean {
  const owner = readOwner(lock)
  const stats = statSync(lock, { throwIfNoEntry: false })
  if (owner === undefined || !stats) return false
  const [pid, , place, since, start] = owner.split(' ')
  // Who keeps the files may have another time than who works with them.
  const age = Date.now() - (Number(since) || stats.mtimeMs)
  // The clock was put back since, as after a power cut: nobody is to wait until it is that late again.
  if (age > LONGEST_DELAY_MS || age < -LARGEST_SKEW_MS || unreleased.has(owner)) return true
  const isRunning = isHolderRunning({ pid: Number(pid), place, start })
  return isRunning === undefined ? age > LONGEST_WORK_MS : !isRunning
}

/** Nothing for a lock that is gone. One that can't be read, as a folder of that name, has no known owner. */
function readOwner(lock: string): string | undefined {
  try {
    return readFileSync(lock, 'utf8')
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? undefined : ''
  }
}
