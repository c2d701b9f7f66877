import { accessSync, constants, readFileSync, rmSync } from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { getProcessStart, isProcessRunning, processNamespace } from '@lumet/shared/utils/process-running'
import { isDiskFull, tellStorageProblem } from '@lumet/shared/utils/storage-problems'
import type { PlatformLogger } from './platform-services'
import { giveSignOfLife, seesSignOfLife } from './sign-of-life'

export interface ServerLockRecord {
  pid: number
  /** 0 when the file does not say. */
  startedAt: number
  /** Of the system's start, where it has one: unlike the time, nobody can set it. */
  bootId?: string
  /** Of the server, where the system tells. */
  processStart?: string
  /** Of the container in which `pid` is that of the server, or of the machine. */
  place?: string
  /** Whoever starts meanwhile needs only wait. */
  isEnding?: boolean
}

/** The clock may have been set right shortly after the start of the system. */
const BOOT_TOLERANCE_MS = 10_000
const LONGEST_END_MS = 30_000
const RETRY_MS = 1000
const CANNOT_WRITE = ['ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM']

let retry: NodeJS.Timeout | undefined
let endSignOfLife: (() => void) | undefined
/** The lock of a server in a container that has ended, as it was found before this one's start. */
let leftElsewhere: ServerLockRecord | undefined

function readBootId(): string | undefined {
  try {
    return readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
  } catch {
    return undefined
  }
}

export function getServerLockPath(): string {
  return join(getConfigDir(), 'server.lock')
}

/**
 * Raises when another server works on the same user folder: two would overwrite each other's sessions. Where nothing can
 * be written now, as on a full disk, the sessions can be read meanwhile, and the lock follows as soon as there is room.
 */
export function acquireServerLock(logger: PlatformLogger): void {
  try {
    writeServerLock(logger)
  } catch (error) {
    if (!CANNOT_WRITE.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
    // In another account's folder there is nothing to read either.
    accessSync(getConfigDir(), constants.R_OK)
    // The lock of a server that runs was written while there was room.
    checkPresentLock(getServerLockPath())
    logger.warn('[bootstrap] The server lock cannot be written yet:', error)
    tellStorageProblem({ kind: 'full', ...(!isDiskFull(error) && { isReadOnly: true }) })
    retry = setInterval(() => {
      try {
        writeServerLock(logger)
        clearInterval(retry)
      } catch (problem) {
        if ((problem as NodeJS.ErrnoException).code) return
        // Another server has started meanwhile and was faster.
        clearInterval(retry)
        logger.error('[bootstrap] This server has to end:', problem)
        process.kill(process.pid, 'SIGTERM')
      }
    }, RETRY_MS).unref()
  }
  process.off('exit', releaseServerLock)
  process.on('exit', releaseServerLock)
}

function writeServerLock(logger: PlatformLogger): void {
  const path = getServerLockPath()
  withFileLockSync(path, () => {
    const warning = checkPresentLock(path)
    if (warning) {
      logger.warn(`[bootstrap] ${warning}, overwriting`)
      rmSync(path, { force: true, recursive: true })
    }
    // First, or a container's server would take the new lock for one that was left.
    endSignOfLife?.()
    endSignOfLife = giveSignOfLife()
    const { pid } = process
    const [bootId, processStart] = [readBootId(), getProcessStart(pid)]
    const record: ServerLockRecord = {
      pid,
      startedAt: Date.now(),
      bootId,
      processStart,
      place: processNamespace,
    }
    atomicWriteFileSync(path, JSON.stringify(record))
  })
}

/** For a server that is started as soon as the one before was told to end, as by somebody who restarts it. */
export async function waitForEndingServer(): Promise<void> {
  for (const end = Date.now() + LONGEST_END_MS; Date.now() < end; await sleep(50)) {
    const lock = readLock()
    if (!lock || isOwn(lock)) return
    if (isElsewhere(lock)) {
      if (!(await seesSignOfLife())) return void (leftElsewhere = lock)
    } else if (!isProcessRunning(lock.pid) || isOfEndedProcess(lock)) return
    if (!lock.isEnding) return
  }
}

export function announceServerEnd(): void {
  const lock = readLock()
  if (!lock || !isOwn(lock)) return
  try {
    atomicWriteFileSync(getServerLockPath(), JSON.stringify({ ...lock, isEnding: true }))
  } catch {
    // On a full disk, whoever starts meanwhile is told to try again.
  }
}

function readLock(): ServerLockRecord | null {
  try {
    return parseLockContent(readFileSync(getServerLockPath(), 'utf8'))
  } catch {
    return null
  }
}

/** May be called again, and after another process has taken over. */
export function releaseServerLock(): void {
  clearInterval(retry)
  try {
    const lock = readLock()
    if (!lock || !isOwn(lock)) return
    rmSync(getServerLockPath())
    endSignOfLife?.()
    endSignOfLife = undefined
  } catch {
    // It is gone already.
  }
}

/** Why the lock that is there does not count; nothing when there is none. */
function checkPresentLock(path: string): string | undefined {
  let content: string
  try {
    content = readFileSync(path, 'utf8')
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? undefined : 'Could not read lock file'
  }
  const lock = parseLockContent(content)
  if (!lock) return 'Could not parse lock file'
  const { pid } = lock
  if (isElsewhere(lock)) {
    if (lock.startedAt === leftElsewhere?.startedAt)
      return `Stale lock file of a container found (PID ${pid})`
  } else {
    if (pid === process.pid)
      return `Lock file holds current PID ${pid} (stale from previous container lifecycle)`
    if (!isProcessRunning(pid)) return `Stale lock file found (PID ${pid})`
    if (isOfEndedProcess(lock)) {
      return `Lock PID ${pid} is alive but belongs to a later process (stale due to PID reuse)`
    }
  }
  throw new Error(
    `Another server instance is already running (PID ${pid}). If this is stale, delete ${path} and retry.`,
  )
}

export function parseLockContent(raw: string): ServerLockRecord | null {
  const text = raw.trim()
  if (text.startsWith('{')) {
    try {
      const { pid, startedAt, bootId, processStart, place, isEnding } = JSON.parse(text) as Record<
        string,
        unknown
      >
      if (typeof pid === 'number') {
        return {
          pid,
          startedAt: typeof startedAt === 'number' ? startedAt : 0,
          ...(typeof bootId === 'string' && { bootId }),
          ...(typeof processStart === 'string' && { processStart }),
          ...(typeof place === 'string' && { place }),
          ...(isEnding === true && { isEnding }),
        }
      }
    } catch {
      // Not JSON after all.
    }
  }
  const pid = Number.parseInt(text, 10)
  return Number.isNaN(pid) ? null : { pid, startedAt: 0 }
}

const isOwn = (lock: ServerLockRecord): boolean => lock.pid === process.pid && !isElsewhere(lock)

/** In a container on this machine, or outside of ours: its number means another process here, or none. */
function isElsewhere({ place, bootId }: ServerLockRecord): boolean {
  return place !== undefined && place !== processNamespace && bootId !== undefined && bootId === readBootId()
}

/** Though another process has its number now. */
function isOfEndedProcess({ pid, startedAt, bootId, processStart }: ServerLockRecord): boolean {
  const presentStart = getProcessStart(pid)
  if (processStart && presentStart && processStart !== presentStart) return true
  const currentId = readBootId()
  if (bootId && currentId) return bootId !== currentId
  return startedAt > 0 && startedAt < Date.now() - uptime() * 1000 - BOOT_TOLERANCE_MS
}
