import { statSync } from 'node:fs'
import { withFileLockSync } from './file-lock'
import { getGoodCopyPath, keepGoodCopy } from './good-copy'
import { atomicWriteFileSync, safeJsonParse } from './json-files'
import { readTextIfPresent, writeOverDamaged } from './stored-json'

// Files that are often written by hand, where a misplaced comma is left for its writer to mend. But one that a power cut
// has emptied or cut short holds nothing to mend: there the last good copy takes its place.

/** After the file was read anew. False when it holds no JSON. */
export function keepCopyOfHandWritten(path: string): boolean {
  const text = readTextIfPresent(path)
  if (text === undefined) return true
  try {
    safeJsonParse(text)
  } catch {
    return false
  }
  keepGoodCopy(path, text)
  return true
}

/** Only at a start: later, the file may be empty for a moment because an editor is writing it. */
export function mendHandWritten(path: string): void {
  if (keepCopyOfHandWritten(path)) return
  const text = readTextIfPresent(path) ?? ''
  const copy = readTextIfPresent(getGoodCopyPath(path))
  if (copy === undefined || !(text.includes('\0') || copy.startsWith(text))) return
  const { mode } = statSync(getGoodCopyPath(path))
  const write = (): void => atomicWriteFileSync(path, copy, { mode: mode & 0o777 })
  withFileLockSync(path, () => writeOverDamaged(path, write, true))
}
