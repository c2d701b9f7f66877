import { constants, copyFileSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { getBundledAssetsDir } from '../../utils/shipped-resources'
import { getConfigDir } from '../user-folder'

const FOLDER = 'tool-icons'

export function getToolIconsDir(): string {
  return join(getConfigDir(), FOLDER)
}

/** Copies the shipped icons that the user's folder lacks; what the user has stays as it is. */
export function ensureToolIcons(): void {
  const folder = getToolIconsDir()
  mkdirSync(folder, { recursive: true })
  const shipped = getBundledAssetsDir(FOLDER)
  if (!shipped) return
  try {
    const present = new Set(readdirSync(folder))
    for (const name of readdirSync(shipped)) {
      if (!present.has(name)) copyFileSync(join(shipped, name), join(folder, name), constants.COPYFILE_EXCL)
    }
  } catch {
    // A tool without an icon is shown with the common one.
  }
}
