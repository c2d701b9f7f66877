import { renameSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { sleepSync } from './sleep-sync'

/** So long a virus scanner may look at a file that was just written. */
const LONGEST_HOLD_MS = 500
const PAUSE_MS = 20

/** Windows, and drives of its kind, let nobody replace a file that another program has open. */
function isHeld(error: unknown): boolean {
  return ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
}

export function replaceFileSync(from: string, to: string): void {
  for (const end = Date.now() + LONGEST_HOLD_MS; ; sleepSync(PAUSE_MS)) {
    try {
      return renameSync(from, to)
    } catch (error) {
      if (!isHeld(error) || Date.now() > end) throw error
    }
  }
}

export async function replaceFile(from: string, to: string): Promise<void> {
  for (const end = Date.now() + LONGEST_HOLD_MS; ; await sleep(PAUSE_MS)) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (!isHeld(error) || Date.now() > end) throw error
    }
  }
}
