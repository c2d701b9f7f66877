import { accessSync, constants, rmSync } from 'node:fs'
import { readFile, utimes } from 'node:fs/promises'
import { hostname } from 'node:os'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { getProcessStart, processNamespace } from '@lumet/shared/utils/process-running'
import { isDiskFull, tellStorageProblem } from '@lumet/shared/utils/storage-problems'
import { describeLeftLock, findLeftLock } from './left-server-lock'
import type { PlatformLogger } from './platform-services'
import {
  getServerLockPath,
  parseLockContent,
  readBootId,
  readLock,
  TOUCH_MS,
  type ServerLockRecord,
} from './server-lock-file'
import { giveSignOfLife } from './sign-of-life'

const RETRY_MS = 1000
const CANNOT_WRITE = ['ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM']

let own: ServerLockRecord | undefined
let retry: NodeJS.Timeout | undefined
let touches: NodeJS.Timeout | undefined
let endSignOfLife: (() => void) | undefined

/**
 * Raises when another server works on the same user folder: two would overwrite each other's sessions. One that is ending
 * is waited for. Where nothing can be written now, as on a full disk, the sessions can be read meanwhile, and the lock
 * follows as soon as there is room.
 */
export async function acquireServerLock(logger: PlatformLogger): Promise<void> {
  try {
    while (!takeLock(await findLeftLock(), logger));
  } catch (error) {
    if (!CANNOT_WRITE.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
    // In another account's folder there is nothing to read either.
    accessSync(getConfigDir(), constants.R_OK)
    logger.warn('[bootstrap] The server lock cannot be written yet:', error)
    tellStorageProblem({ kind: 'full', ...(!isDiskFull(error) && { isReadOnly: true }) })
    retry = setInterval(() => void tryAgain(logger), RETRY_MS).unref()
  }
  process.off('exit', releaseServerLock)
  process.on('exit', releaseServerLock)
}

async function tryAgain(logger: PlatformLogger): Promise<void> {
  try {
    if (takeLock(await findLeftLock(), logger)) clearInterval(retry)
  } catch (problem) {
    if ((problem as NodeJS.ErrnoException).code) return
    // Another server has started meanwhile and was faster.
    clearInterval(retry)
    giveWay(logger, problem)
  }
}

function giveWay(logger: PlatformLogger, problem: unknown): void {
  logger.error('[bootstrap] This server has to end:', problem)
  process.kill(process.pid, 'SIGTERM')
}

/** False when the lock is no longer the one that was left: another server was faster. */
function takeLock(left: string | undefined, logger: PlatformLogger): boolean {
  const path = getServerLockPath()
  return withFileLockSync(path, () => {
    if (readLock() !== left) return false
    if (left !== undefined) {
      logger.warn(`[bootstrap] ${describeLeftLock(left)}, overwriting`)
      rmSync(path, { force: true, recursive: true })
    }
    // First, or others would take the new lock for one that was left.
    endSignOfLife?.()
    endSignOfLife = giveSignOfLife()
    const { pid } = process
    own = {
      pid,
      startedAt: Date.now(),
      bootId: readBootId(),
      processStart: getProcessStart(pid),
      place: processNamespace,
      host: hostname(),
      givesSigns: endSignOfLife !== undefined,
    }
    atomicWriteFileSync(path, JSON.stringify(own))
    clearInterval(touches)
    touches = setInterval(() => void touch(logger), TOUCH_MS).unref()
    return true
  })
}

/** Without a wait: a drive that hangs is not to hold up the server. */
async function touch(logger: PlatformLogger): Promise<void> {
  const path = getServerLockPath()
  try {
    const lock = parseLockContent(await readFile(path, 'utf8'))
    const now = new Date()
    if (!lock || isOwn(lock)) return await utimes(path, now, now)
    // What this one knows of the sessions is out of date.
    clearInterval(touches)
    giveWay(logger, `another one took over while this machine slept (PID ${lock.pid})`)
  } catch {
    // Somebody removed it, or the disk is read-only by now.
  }
}

export function announceServerEnd(): void {
  if (!holdsLock()) return
  try {
    atomicWriteFileSync(getServerLockPath(), JSON.stringify({ ...own, isEnding: true }))
  } catch {
    // On a full disk, whoever starts meanwhile is told to try again.
  }
}

/** May be called again, and after another process has taken over. */
export function releaseServerLock(): void {
  clearInterval(retry)
  clearInterval(touches)
  try {
    if (!holdsLock()) return
    // First, since it takes away the socket, which may be that of the next server as soon as the lock is gone.
    endSignOfLife?.()
    endSignOfLife = undefined
    rmSync(getServerLockPath())
  } catch {
    // It is gone already.
  }
}

const isOwn = (lock: ServerLockRecord): boolean => lock.pid === own?.pid && lock.startedAt === own.startedAt

function holdsLock(): boolean {
  const lock = parseLockContent(readLock() ?? '')
  return lock !== null && isOwn(lock)
}
