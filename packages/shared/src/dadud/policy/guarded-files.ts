import { realpathSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { getConfigDir } from '../../config/user-folder'
import { isPathInsideOrEqual, normalizePath } from '../../utils/paths'

const APP_FILES = /\/(permissions|permissions\/default|automations|sources\/[^/]+\/config)\.json$/i
const OTHER_FILES = /\/(\.git(\/.*)?|\.gitconfig|\.orvan\/settings[^/]*\.json)$/i

/** Lies among the files of the app, which checks what is written there. */
export function isAppFile(path: string, workspaceRootPath: string | undefined): boolean {
  return [getConfigDir(), workspaceRootPath].some(
    (folder) =>
      folder &&
      (isPathInsideOrEqual(folder, path) || isPathInsideOrEqual(followLinks(folder), followLinks(path))),
  )
}

/** Where a write to the path ends up, also when nothing is there yet. */
function followLinks(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    const folder = dirname(path)
    return folder === path ? path : join(followLinks(folder), basename(path))
  }
}

/**
 * Says what may run unasked, or which programs others start: the app, the engine and git do. An agent that may edit
 * without asking still asks before it writes such a file.
 */
export function isGuardedFile(path: string, workspaceRootPath: string | undefined): boolean {
  const names = [path, followLinks(path)].map(normalizePath)
  const isNamedLike = (files: RegExp) => names.some((name) => files.test(name))
  return isNamedLike(OTHER_FILES) || (isNamedLike(APP_FILES) && isAppFile(path, workspaceRootPath))
}
