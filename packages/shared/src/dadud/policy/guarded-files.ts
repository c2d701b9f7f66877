import { getConfigDir } from '../../config/user-folder'
import { isPathInsideOrEqual, normalizePath } from '../../utils/paths'

const APP_FILES = /\/(permissions|permissions\/default|automations|sources\/[^/]+\/config)\.json$/i
const OTHER_FILES = /\/(\.git(\/.*)?|\.gitconfig|\.orvan\/settings[^/]*\.json)$/i

/** Lies among the files of the app, which checks what is written there. */
export function isAppFile(path: string, workspaceRootPath: string | undefined): boolean {
  return [getConfigDir(), workspaceRootPath].some((folder) => folder && isPathInsideOrEqual(folder, path))
}

/**
 * Says what may run unasked, or which programs others start: the app, the engine and git do. An agent that may edit
 * without asking still asks before it writes such a file.
 */
export function isGuardedFile(path: string, workspaceRootPath: string | undefined): boolean {
  const name = normalizePath(path)
  return OTHER_FILES.test(name) || (APP_FILES.test(name) && isAppFile(path, workspaceRootPath))
}
