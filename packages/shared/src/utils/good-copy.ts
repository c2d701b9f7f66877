import { errorText } from '@lumet/core/error-text'
import { createLogger } from '@lumet/core/scoped-logger'
import { readFileSync, rmSync, statSync } from 'node:fs'
import { atomicWriteFileSync } from './json-files'

// Some files hold what their user could not put together again, such as which database each workspace works on. What
// last stood in them lies beside them once more, for the day on which the file itself turns out to be damaged.

const log = createLogger('storage')

export function getGoodCopyPath(path: string): string {
  return `${path}.last-good`
}

/** Called once the file itself is written. That one counts: a copy that can't be written fails nothing. */
export function keepGoodCopy(path: string, content: string | Uint8Array): void {
  const copy = getGoodCopyPath(path)
  try {
    // Nobody may read the copy who may not read the file.
    const mode = statSync(path).mode & 0o777
    if (!holds(copy, content, mode)) atomicWriteFileSync(copy, content, { mode })
  } catch (error) {
    log.warn(`The copy of ${path} could not be renewed:`, errorText(error))
  }
}

/** Whether the copy is that of the file as it is now. */
export function hasGoodCopy(path: string): boolean {
  try {
    return holds(getGoodCopyPath(path), readFileSync(path), statSync(path).mode & 0o777)
  } catch {
    return false
  }
}

function holds(path: string, content: string | Uint8Array, mode: number): boolean {
  try {
    return (statSync(path).mode & 0o777) === mode && readFileSync(path).equals(Buffer.from(content as string))
  } catch {
    return false
  }
}

/** For whoever deletes a file so that nothing of it is left. */
export function removeWithCopy(path: string): void {
  for (const each of [getGoodCopyPath(path), path]) rmSync(each, { force: true })
}
