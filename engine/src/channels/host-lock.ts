import { getChannelsFolder } from '@lumet/engine-channels/files/channel-files'
import { makePrivateFolder } from '@lumet/engine-channels/files/private-files'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { getProcessStart, isProcessRunning, processPlace } from '@lumet/shared/utils/process-running'
import { readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const SIGN_OF_LIFE_MS = 10_000

/** The same for all where the system doesn't tell. */
const describeStart = (pid: number) => String(getProcessStart(pid))

function findRunningHost(path: string): number | undefined {
  try {
    const [number, place = processPlace, start] = readFileSync(path, 'utf8').split(' ')
    const pid = Number(number)
    const age = Date.now() - statSync(path).mtimeMs
    // Only its signs of life tell whether one in a container still runs.
    if (place !== processPlace) return age < 3 * SIGN_OF_LIFE_MS ? pid : undefined
    // After a restart of the machine or the container, another program may have the number, or this one.
    if (start !== undefined && start !== describeStart(pid)) return undefined
    return age < 6 * SIGN_OF_LIFE_MS && isProcessRunning(pid) ? pid : undefined
  } catch {
    return undefined
  }
}

/** Two hosts would answer each message twice. Throws when another one runs; gives the way to let the next one in. */
export function lockHost(): () => void {
  const folder = getChannelsFolder()
  makePrivateFolder(folder)
  const path = join(folder, 'host.pid')
  withFileLockSync(path, () => {
    const running = findRunningHost(path)
    if (running) throw new Error(`The channels run already, in process ${running}.`)
    writeFileSync(path, `${process.pid} ${processPlace} ${describeStart(process.pid)}`, { mode: 0o600 })
  })
  // This also keeps the process alive while no platform can be reached.
  const timer = setInterval(() => {
    try {
      utimesSync(path, new Date(), new Date())
    } catch {
      // Somebody removed the file; this host goes on.
    }
  }, SIGN_OF_LIFE_MS)
  return () => {
    clearInterval(timer)
    rmSync(path, { force: true })
  }
}
