import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'

/** Linux desktops name the folder in the user's language, and write into a file where it is. */
export function findDownloadsFolder(): string {
  const usual = join(homedir(), 'Downloads')
  if (process.platform !== 'linux') return usual
  const config = process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
  try {
    const text = readFileSync(join(config, 'user-dirs.dirs'), 'utf8')
    const [, folder = ''] = /^XDG_DOWNLOAD_DIR="(.*)"/m.exec(text) ?? []
    const path = folder.replace(/^\$HOME(?=\/)/, () => homedir())
    return isAbsolute(path) ? path : usual
  } catch {
    return usual
  }
}
