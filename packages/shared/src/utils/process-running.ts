import { readFileSync } from 'node:fs'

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
function isZombie(pid: number): boolean {
  try {
    // Behind the program's name, which may hold anything.
    const [state] = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1)!
    return state === 'Z'
  } catch {
    // Only Linux tells.
    return false
  }
}
