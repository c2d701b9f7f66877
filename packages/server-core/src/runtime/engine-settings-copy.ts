import { getEngineHome } from '@lumet/shared/utils/engine-home'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { getGoodCopyPath, keepGoodCopy } from '@lumet/shared/utils/good-copy'
import { atomicWriteFileSync, safeJsonParse } from '@lumet/shared/utils/json-files'
import { readTextIfPresent, setDamagedAside } from '@lumet/shared/utils/stored-json'
import { join } from 'node:path'

/**
 * The engine's settings are often written by hand, and a misplaced comma is left for its writer to mend. But a file that
 * a power cut has emptied or cut short holds nothing to mend: there the last good copy takes its place.
 */
export function mendEngineSettings(): void {
  const path = join(getEngineHome(), 'settings.json')
  const text = readTextIfPresent(path)
  if (text === undefined) return
  if (isJson(text)) return keepGoodCopy(path, text)
  const copy = readTextIfPresent(getGoodCopyPath(path))
  if (copy === undefined || !(text.includes('\0') || copy.startsWith(text))) return
  withFileLockSync(path, () => {
    const putBack = setDamagedAside(path, true)
    try {
      atomicWriteFileSync(path, copy, { mode: 0o600 })
    } catch (error) {
      putBack()
      throw error
    }
  })
}

function isJson(text: string): boolean {
  try {
    safeJsonParse(text)
    return true
  } catch {
    return false
  }
}
