import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { getConfigDir, getUserDataDir } from '@lumet/shared/config/user-folder'
import { toFolderName } from '@lumet/shared/utils/safe-name'

/** The shell's own part of it: the browser's profiles and the lock that keeps a second start away. */
export function getShellFolder(): string {
  return join(getUserDataDir(), 'desktop')
}

/**
 * A window of another machine's server runs beside the user's own app, and remembers what was chosen on that server. Goes
 * back to the usual folder when the wanted one can't be made.
 */
export function prepareUserDataDir(): void {
  const { LUMET_SERVER_URL } = process.env
  if (LUMET_SERVER_URL) {
    process.env.LUMET_USER_DATA_DIR ||= join(getConfigDir(), 'servers', toFolderName(LUMET_SERVER_URL.trim()))
  }
  if (!process.env.LUMET_USER_DATA_DIR) return
  try {
    mkdirSync(process.env.LUMET_USER_DATA_DIR, { recursive: true })
  } catch (error) {
    console.warn('[main] Failed to set LUMET_USER_DATA_DIR:', error)
    delete process.env.LUMET_USER_DATA_DIR
  }
}
