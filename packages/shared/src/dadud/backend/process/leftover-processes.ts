import { readdirSync, readFileSync } from 'node:fs'

/** Marks the processes that an engine starts, which inherit its environment. */
export const ENGINE_RUN_VARIABLE = 'LUMET_ENGINE_RUN'

/** An engine ends its tools itself, unless it was killed. Then they can only be found by their environment. */
export function killLeftoverProcesses(engineRun: string): void {
  if (process.platform !== 'linux') return
  const mark = `${ENGINE_RUN_VARIABLE}=${engineRun}`
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      const environment = readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0')
      if (environment.includes(mark)) process.kill(Number(pid), 'SIGKILL')
    } catch {
      // Ended meanwhile, or another user's.
    }
  }
}
