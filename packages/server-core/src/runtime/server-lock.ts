import { accessSync, constants, readFileSync, rmSync, statSync } from 'node:fs'
import { utimes } from 'node:fs/promises'
import { hostname, uptime } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import {
  getProcessStart,
  isHolderRunning,
  isProcessRunning,
  processNamespace,
} from '@lumet/shared/utils/process-running'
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
  /** The machine's name. A server that writes it also touches the file again and again. */
  host?: string
  /** Whether the server gives signs of life: those of earlier versions may run without. */
  givesSigns?: boolean
  /** Whoever starts meanwhile needs only wait. */
  isEnding?: boolean
}

/** The clock may have been set right shortly after the start of the system. */
const BOOT_TOLERANCE_MS = 10_000
const LONGEST_END_MS = 30_000
const RETRY_MS = 1000
const TOUCH_MS = 5000
const CANNOT_WRITE = ['ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM']

let own: ServerLockRecord | undefined
let retry: NodeJS.Timeout | undefined
let touches: NodeJS.Timeout | undefined
let endSignOfLife: (() => void) | undefined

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
    logger.error('[bootstrap] This server has to end:', problem)
    process.kill(process.pid, 'SIGTERM')
  }
}

/** What the lock file holds, once no running server stands behind it. */
async function findLeftLock(): Promise<string | undefined> {
  for (const end = Date.now() + LONGEST_END_MS; ; await sleep(50)) {
    const content = readLock()
    const lock = parseLockContent(content ?? '')
    if (!lock || !(await isServerRunning(lock))) return content
    if (lock.isEnding && Date.now() < end) continue
    const machine = lock.host && lock.host !== hostname() ? ` on ${lock.host}` : ''
    throw new Error(
      `Another server instance is already running (PID ${lock.pid}${machine}). If this is stale, delete ${getServerLockPath()} and retry.`,
    )
  }
}

async function isServerRunning(lock: ServerLockRecord): Promise<boolean> {
  const { pid, startedAt, bootId, processStart, place = processNamespace, host, givesSigns } = lock
  const isHere = place === processNamespace && (host ?? hostname()) === hostname()
  if (isHere && pid === process.pid) return false
  if (await seesSignOfLife(pid)) return true
  const presentBootId = readBootId()
  const hasBootIds = Boolean(bootId && presentBootId)
  const isSameBoot = hasBootIds && bootId === presentBootId
  // The system answers for a server in a container. For one on another machine, only the file can tell.
  if (!isHere) return host !== undefined && !(isSameBoot && givesSigns) && isTouched()
  if (hasBootIds && !isSameBoot) return false
  const isRunning = isHolderRunning({ pid, start: processStart })
  if (isRunning !== undefined || givesSigns) return isRunning ?? false
  return hasBootIds || startedAt === 0 || startedAt > Date.now() - uptime() * 1000 - BOOT_TOLERANCE_MS
}

/** The machines' clocks may differ, so that only a change tells. */
async function isTouched(): Promise<boolean> {
  let before: number | undefined
  for (const end = Date.now() + 2.5 * TOUCH_MS; Date.now() < end; await sleep(500)) {
    // Network drives tell the present time only to who opens the file.
    readLock()
    const time = statSync(getServerLockPath(), { throwIfNoEntry: false })?.mtimeMs
    if (time === undefined) return false
    if (time !== (before ??= time)) return true
  }
  return false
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
    touches = setInterval(touch, TOUCH_MS).unref()
    return true
  })
}

/** Without a wait: a drive that hangs is not to hold up the server. */
function touch(): void {
  const now = new Date()
  utimes(getServerLockPath(), now, now).catch(() => {
    // Somebody removed it, or the disk is read-only by now.
  })
}

function describeLeftLock(content: string): string {
  const pid = parseLockContent(content)?.pid
  if (pid === undefined) return 'Could not parse lock file'
  if (pid === process.pid)
    return `Lock file holds current PID ${pid} (stale from previous container lifecycle)`
  return isProcessRunning(pid)
    ? `Lock PID ${pid} is alive but belongs to a later process (stale due to PID reuse)`
    : `Stale lock file found (PID ${pid})`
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

function holdsLock(): boolean {
  const lock = parseLockContent(readLock() ?? '')
  return lock !== null && lock.pid === own?.pid && lock.startedAt === own.startedAt
}

/** Nothing when there is none. What can't be read, as a folder of that name, holds nothing. */
function readLock(): string | undefined {
  try {
    return readFileSync(getServerLockPath(), 'utf8')
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? undefined : ''
  }
}

export function parseLockContent(raw: string): ServerLockRecord | null {
  const text = raw.trim()
  if (text.startsWith('{')) {
    try {
      const { pid, startedAt, bootId, processStart, place, host, givesSigns, isEnding } = JSON.parse(
        text,
      ) as Record<string, unknown>
      if (typeof pid === 'number' && pid > 0) {
        return {
          pid,
          startedAt: typeof startedAt === 'number' ? startedAt : 0,
          ...(typeof bootId === 'string' && { bootId }),
          ...(typeof processStart === 'string' && { processStart }),
          ...(typeof place === 'string' && { place }),
          ...(typeof host === 'string' && { host }),
          ...(givesSigns === true && { givesSigns }),
          ...(isEnding === true && { isEnding }),
        }
      }
    } catch {
      // Not JSON after all.
    }
  }
  const pid = Number.parseInt(text, 10)
  return pid > 0 ? { pid, startedAt: 0 } : null
}
