import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { getConfigDir } from '@lumet/shared/config/user-folder'

/** How often a server touches its lock, by which those on other machines know that it runs. */
export const TOUCH_MS = 5000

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

export function readBootId(): string | undefined {
  try {
    return readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
  } catch {
    return undefined
  }
}

export function getServerLockPath(): string {
  return join(getConfigDir(), 'server.lock')
}

/** Nothing when there is none. What can't be read, as a folder of that name, holds nothing. */
export function readLock(): string | undefined {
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
