import { failAfter } from '@lumet/core/time-limit'
import { constants } from 'node:fs'
import { open } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'

/** Enough for a disk that wakes up. */
const ANSWER_MS = 15_000

/** The folders that were asked and have not answered yet. */
const asked = new Map<string, Promise<void>>()

/** Those of them that are waited for no longer. */
const silent = new Set<string>()

let mayBeKilled = false

/** Node waits for a call that hangs, and so would never end. */
function endAllTheSame(): void {
  if (mayBeKilled) return
  mayBeKilled = true
  process.on('exit', () => {
    if (asked.size > 0) process.kill(process.pid, 'SIGKILL')
  })
}

/** Opened, so that a share's server has to answer itself; files, pipes and devices are only looked at. */
async function lookAt(path: string): Promise<void> {
  const handle = await open(path, constants.O_DIRECTORY).catch(() => undefined)
  await handle?.close()
}

function ask(path: string): Promise<void> {
  const known = asked.get(path)
  if (known) return known
  const answer = lookAt(path).finally(() => {
    asked.delete(path)
    silent.delete(path)
  })
  const timely = failAfter(answer, ANSWER_MS, () => {
    silent.add(path)
    endAllTheSame()
    return new Error(`${path} does not answer. If it lies on a network drive, check the connection.`)
  })
  asked.set(path, timely)
  return timely
}

function withParents(path: string): string[] {
  const parent = dirname(path)
  return parent === path ? [path] : [...withParents(parent), path]
}

/**
 * To be awaited before files there are read synchronously: a network drive whose server is gone keeps a call waiting for
 * ever, and with it all sessions of this process. Fails for such a path, at once when that is known. It is asked from
 * the top, so that each such drive holds up one call only: few can run at a time.
 */
export async function untilAnswering(...paths: string[]): Promise<void> {
  const folders = new Set(paths.flatMap((path) => withParents(resolve(path))))
  for (const folder of folders) await ask(folder)
}

/** Whether the path lies where `untilAnswering` has waited in vain, and nothing has answered since. */
export function isSilent(path: string): boolean {
  return silent.size > 0 && withParents(resolve(path)).some((folder) => silent.has(folder))
}
