import { spawn } from 'node:child_process'

/** Waits for the process of its first argument to end, and then runs the rest. */
const WAIT_AND_RUN = `
const [pid, program, ...args] = process.argv.slice(1)
const timer = setInterval(() => {
  try { process.kill(Number(pid), 0) } catch {
    clearInterval(timer)
    require('node:child_process').spawn(program, args, { stdio: 'inherit', detached: true }).unref()
  }
}, 50)
`

/** Starts the app again, as it was started, as soon as this process has ended. */
export function restartAfterExit(): void {
  const again = [process.execPath, ...process.execArgv, ...process.argv.slice(1)]
  const waiting = spawn(process.execPath, ['-e', WAIT_AND_RUN, '--', String(process.pid), ...again], {
    stdio: 'inherit',
    detached: true,
  })
  waiting.unref()
}
