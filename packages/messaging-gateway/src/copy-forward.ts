import { copyFileSync, existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { isAbsent } from '@lumet/shared/utils/regular-files'

interface Reports {
  onCopied: (files: { legacyFile: string; filePath: string }) => void
  onFailed: (failure: { legacyFile: string; filePath: string; error: unknown }) => void
}

/** Brings a file from the folder where it once stood, unless there is a newer one. The old one stays. */
export function copyForward(
  name: string,
  olderFolder: string | undefined,
  folder: string,
  { onCopied, onFailed }: Reports,
): void {
  if (!olderFolder) return
  const legacyFile = join(olderFolder, name)
  const filePath = join(folder, name)
  if (!isAbsent(filePath) || !existsSync(legacyFile)) return
  try {
    mkdirSync(folder, { recursive: true })
    copyFileSync(legacyFile, filePath)
    onCopied({ legacyFile, filePath })
  } catch (error) {
    onFailed({ legacyFile, filePath, error })
  }
}
