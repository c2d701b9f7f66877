import { statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const isWindows = process.platform === 'win32'

/** The name of a program's file. */
export const withExe = (name: string) => (isWindows ? `${name}.exe` : name)

/** Where the search path finds a program. */
export function findOnSearchPath(name: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => folder !== '')
  return folders
    .map((folder) => join(folder, withExe(name)))
    .find((path) => {
      const stats = statSync(path, { throwIfNoEntry: false })
      return stats?.isFile() && (isWindows || (stats.mode & 0o111) !== 0)
    })
}
