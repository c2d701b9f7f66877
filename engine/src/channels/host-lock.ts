import { getChannelsFolder } from '@lumet/engine-channels/files/channel-files'
import { makePrivateFolder } from '@lumet/engine-channels/files/private-files'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { getProcessStart, isHolderRunning, processPlace } from '@lumet/shared/utils/process-running'
import { readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const SIGN_OF_LIFE_MS = 10_000

function findRunningHost(path: string): number | undefined {
  try {
    const [number, place, start] = readFileSync(path, 'utf8').split(' ')
    const pid = Number(number)
    const hasShownLife = () => Math.abs(Date.now() - statSync(path).mtimeMs) < 3 * SIGN_OF_LIFE_MS
    return (isHolderRunning({ pid, place, start }) ?? hasShownLife()) ? pid : undefined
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
    writeFileSync(path, `${process.pid} ${processPlace} ${getProcessStart(process.pid)}`, { mode: 0o600 })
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
