import { endWithApp } from '@lumet/shared/utils/end-with-app'
import { spawn, spawnSync, type ChildProcess, type SpawnOptions } from 'node:child_process'

const isWindows = process.platform === 'win32'
const KILL_AFTER_MS = 1000
const LOOK_AGAIN_MS = 10_000

/** Leaders of the groups that may still hold a process, such as a server that a command left in the background. */
const groups = new Set<number>()

function signalGroup(leader: number, signal: NodeJS.Signals | 0): boolean {
  try {
    process.kill(-leader, signal)
    return true
  } catch {
    return false
  }
}

/** Once all of a group have ended, its number may be given to programs that are none of ours. */
function forgetOnceEnded(leader: number) {
  if (isWindows || !signalGroup(leader, 0)) groups.delete(leader)
  else setTimeout(forgetOnceEnded, LOOK_AGAIN_MS, leader).unref()
}

/** Starts a program as the leader of a group, so that whatever it starts can be ended with it. */
export function spawnGroup(command: string, args: string[], options: SpawnOptions): ChildProcess {
  const child = spawn(command, args, { ...options, detached: !isWindows, windowsHide: true })
  const { pid } = child
  // A killed engine ends nothing any more, and a session that goes on would run the same a second time beside it.
  endWithApp(child)
  if (pid !== undefined) {
    groups.add(pid)
    child.on('exit', () => forgetOnceEnded(pid))
  }
  return child
}

function killTreeOnWindows(pid: number) {
  spawnSync('taskkill', ['/pid', String(pid), '/T', '/F'], { stdio: 'ignore', windowsHide: true })
}

/** Asks the group to end, and forces what has not done so a second later. */
export function endGroup(leader: number): void {
  if (isWindows) return killTreeOnWindows(leader)
  signalGroup(leader, 'SIGTERM')
  setTimeout(() => signalGroup(leader, 'SIGKILL'), KILL_AFTER_MS).unref()
}

/** For the engine's own end: nobody else ends what its tools started. */
export function killAllGroups(): void {
  for (const leader of groups) {
    if (isWindows) killTreeOnWindows(leader)
    else signalGroup(leader, 'SIGKILL')
  }
  groups.clear()
}
