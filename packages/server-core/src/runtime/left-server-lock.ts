import { statSync } from 'node:fs'
import { hostname, uptime } from 'node:os'
import { setTimeout as sleep } from 'node:timers/promises'
import { isHolderRunning, isProcessRunning, processNamespace } from '@lumet/shared/utils/process-running'
import {
  getServerLockPath,
  parseLockContent,
  readBootId,
  readLock,
  TOUCH_MS,
  type ServerLockRecord,
} from './server-lock-file'
import { seesSignOfLife } from './sign-of-life'

/** The clock may have been set right shortly after the start of the system. */
const BOOT_TOLERANCE_MS = 10_000
const LONGEST_END_MS = 30_000

/** What the lock file holds, once no running server stands behind it. */
export async function findLeftLock(): Promise<string | undefined> {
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

export function describeLeftLock(content: string): string {
  const pid = parseLockContent(content)?.pid
  if (pid === undefined) return 'Could not parse lock file'
  if (pid === process.pid)
    return `Lock file holds current PID ${pid} (stale from previous container lifecycle)`
  return isProcessRunning(pid)
    ? `Lock PID ${pid} is alive but belongs to a later process (stale due to PID reuse)`
    : `Stale lock file found (PID ${pid})`
}
