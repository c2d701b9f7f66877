import { statSync, type Stats } from 'node:fs'
import { delimiter, join } from 'node:path'

const isWindows = process.platform === 'win32'

/** The name of a program's file. */
export const withExe = (name: string) => (isWindows ? `${name}.exe` : name)

/** Where the search path finds a program. */
export function resolveBinaryOnPath(name: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => folder !== '')
  return folders
    .map((folder) => join(folder, withExe(name)))
    .find((path) => {
      const stats = statIfReachable(path)
      return stats?.isFile() && (isWindows || (stats.mode & 0o111) !== 0)
    })
}

/** The path may name folders that this user can't look into. */
function statIfReachable(path: string): Stats | undefined {
  try {
    return statSync(path, { throwIfNoEntry: false })
  } catch {
    return undefined
  }
}
