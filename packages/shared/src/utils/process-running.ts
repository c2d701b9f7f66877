import { readFileSync, readlinkSync } from 'node:fs'
import { hostname } from 'node:os'

/** A container has process numbers of its own. Nothing where the system knows none. */
export const processNamespace = readNamespace()

/** Where process numbers mean the same: a container or another machine that shares a folder has its own. */
export const processPlace = encodeURIComponent(hostname() + processNamespace)

/** What a process writes into a lock, so that others can tell whether it still runs. */
interface LockHolder {
  pid: number
  place?: string
  start?: string
}

/**
 * Nothing where nobody here can tell: the number counts in a container or on another machine, or the system does not say
 * since when a process runs, and the number may have been given away again.
 */
export function isHolderRunning({ pid, place = processPlace, start }: LockHolder): boolean | undefined {
  if (!(pid > 0) || place !== processPlace) return undefined
  if (!isProcessRunning(pid)) return false
  const presentStart = getProcessStart(pid)
  return start && presentStart ? start === presentStart : undefined
}

export function isProcessRunning(pid: number): boolean {
  // 0 and negative numbers stand for whole groups of processes.
  if (!(pid > 0)) return false
  try {
    process.kill(pid, 0)
    return !isZombie(pid)
  } catch (error) {
    // Another user's process may not be signalled, but it runs.
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

/** It has ended, and whoever started it has not looked yet; in a container, perhaps nobody ever will. */
const isZombie = (pid: number): boolean => readStat(pid)[0] === 'Z'

/** By a clock that nobody can set. Whoever got the number of an ended process began at another time. */
export const getProcessStart = (pid: number): string | undefined => readStat(pid)[19]

function readStat(pid: number): string[] {
  try {
    // Behind the program's name, which may hold anything.
    return readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1)!.split(' ')
  } catch {
    // Only Linux tells.
    return []
  }
}

function readNamespace(): string {
  try {
    return readlinkSync('/proc/self/ns/pid')
  } catch {
    // Only Linux has them.
    return ''
  }
}
