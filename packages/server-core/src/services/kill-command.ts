import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

interface ProcessEntry {
  pid: number
  parent: number
  commandLine: string
}

/**
 * Asks the shells that run this command to end, and with them whatever they started: only those that this server
 * started, directly or not. Completes with the ids of the processes; raises when one can't be signalled.
 */
export async function killCommand(command: string): Promise<number[]> {
  const processes = await listProcesses()
  const own = findDescendants(processes, [process.pid])
  const wanted = toComparable(command)
  // A shell's own command stands last; anywhere else, "node" would name the agent engine too.
  const matching = own
    .filter(({ commandLine }) => ` ${commandLine}`.endsWith(` ${wanted}`))
    .map(({ pid }) => pid)
  const pids = [...new Set([...matching, ...findDescendants(own, matching).map(({ pid }) => pid)])]
  const failures = pids.filter((pid) => !signal(pid))
  if (failures.length > 0) throw new Error(`Failed to kill process ${failures.join(', ')}`)
  return pids
}

async function listProcesses(): Promise<ProcessEntry[]> {
  const args = ['-A', '-ww', '-o', 'pid=,ppid=,args=']
  const { stdout } = await promisify(execFile)('ps', args, { maxBuffer: 64 * 1024 * 1024 })
  return Array.from(stdout.matchAll(/^ *(\d+) +(\d+) +(.*)$/gm), ([, pid, parent, commandLine]) => ({
    pid: Number(pid),
    parent: Number(parent),
    commandLine: toComparable(commandLine!),
  }))
}

/** The list shows line breaks and characters outside its locale as question marks. */
function toComparable(commandLine: string): string {
  return commandLine.trim().replace(/[^!->@-~]+/g, ' ')
}

function findDescendants(processes: ProcessEntry[], ancestors: number[]): ProcessEntry[] {
  const children = processes.filter(({ parent }) => ancestors.includes(parent))
  if (children.length === 0) return []
  return [
    ...children,
    ...findDescendants(
      processes,
      children.map(({ pid }) => pid),
    ),
  ]
}

function signal(pid: number): boolean {
  try {
    return process.kill(pid, 'SIGTERM')
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH' // ended meanwhile
  }
}
