/*
 * Finds and kills the engines of a server by way of Linux's /proc: an engine is a process whose
 * parent is the given pid and whose command line contains "--acp".
 */
import { readdirSync, readFileSync } from 'node:fs'

/** The engine processes of a server. */
export function findEngines(serverPid: number): number[] {
  return readdirSync('/proc').flatMap((name) => {
    try {
      const [, parent] = /^PPid:\s+(\d+)/m.exec(readFileSync(`/proc/${name}/status`, 'utf8')) ?? []
      const isEngine = readFileSync(`/proc/${name}/cmdline`, 'utf8').includes('--acp')
      return Number(parent) === serverPid && isEngine ? [Number(name)] : []
    } catch {
      // Entries such as /proc/cpuinfo have no status file, and a process can end between the
      // listing and the reading.
      return []
    }
  })
}

export function killNow(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // It has ended already.
  }
}
