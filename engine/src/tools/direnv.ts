import { followLinks } from '@lumet/shared/utils/path-containment'
import { isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import { delimiter } from 'node:path'
import { inflateSync } from 'node:zlib'

interface Difference {
  /** Before the folder's variables were loaded. */
  p: Record<string, string>
  n: Record<string, string>
}

/**
 * Where direnv had loaded a folder's variables as the app was started, a terminal drops them in other folders. Without
 * this, another project's migration would go to the database that they name.
 */
export function withoutOtherFolder(env: NodeJS.ProcessEnv, cwd: string): NodeJS.ProcessEnv {
  const { DIRENV_DIR: place, DIRENV_DIFF: difference, ...rest } = env
  if (!place || !difference) return env
  // direnv names the folder as it is without links.
  if (isPathInsideOrEqual(followLinks(place.slice(1)), followLinks(cwd))) return env
  try {
    const text = inflateSync(Buffer.from(difference, 'base64url')).toString()
    const { p: before, n: loaded } = JSON.parse(text) as Difference
    const others = Object.entries(rest).filter(([name]) => !(name in loaded))
    const foldersOf = (path = '') => path.split(delimiter)
    const added = foldersOf(loaded.PATH).filter((folder) => !foldersOf(before.PATH).includes(folder))
    // The app has put folders of its own there since.
    const PATH = foldersOf(env.PATH)
      .filter((folder) => !added.includes(folder))
      .join(delimiter)
    return { ...Object.fromEntries(others), ...before, PATH }
  } catch {
    return env
  }
}
