/*
 * Decides whether a path is one that an agent may write to while it plans, and words a hint for
 * when it is not. A path qualifies by lying in one of the session's folders or by matching a
 * configured glob; the two tests are independent, and callers combine them. The hint only explains
 * and grants nothing.
 */
import { debug } from '@lumet/core/scoped-logger'
import picomatch from 'picomatch'
import { USER_FOLDER_NAME } from '../../config/user-folder'
import { isLink, isPathWithinDirectoryForCreation } from '../../utils/path-containment'
import { expandPath, normalizePath } from '../../utils/paths'
import { matchesAny } from '../../utils/match-patterns'

/** Where a session's agent may write while it plans. */
export interface SessionFolders {
  plansFolderPath?: string
  dataFolderPath?: string
}

export const listFolders = ({ plansFolderPath, dataFolderPath }: SessionFolders): string[] =>
  [plansFolderPath, dataFolderPath].filter((folder) => folder !== undefined)

/** Also for a file that does not exist yet. No link leads out of the folder, nor stands in its place. */
export function isInSessionFolder(path: string, folders: SessionFolders): boolean {
  return listFolders(folders).some(
    (folder) => !isLink(folder) && isPathWithinDirectoryForCreation(path, folder),
  )
}

/**
 * With `dot`, wildcards also match names that start with a dot. Globs and path are compared with
 * case ignored only on Windows.
 */
export function matchesAllowedWritePath(path: string, globs: readonly string[]): boolean {
  const expressions = globs.flatMap((glob) => {
    try {
      const expanded = glob.startsWith('~') ? normalizePath(expandPath(glob)) : glob
      return [picomatch.makeRe(expanded, { dot: true, nocase: process.platform === 'win32' })]
    } catch (error) {
      debug(`[Mode] Skipping the write path ${glob}:`, error)
      // A glob that cannot be compiled drops out alone; the others still count.
      return []
    }
  })
  return matchesAny(expressions, normalizePath(path))
}

/** What the agent may have mixed up. */
export function getPathHint(target: string, plansFolderPath: string): string | undefined {
  const path = normalizePath(target).toLowerCase()
  const plans = normalizePath(plansFolderPath)
  // Comes before the ID check, so `/sessions/other/notes.md` gets this hint even when `other` is
  // not the current session.
  if (path.includes('/sessions/') && !/\/(plans|data)\//.test(path))
    return 'Hint: Write to the /plans/ or /data/ subfolder, not the session folder directly.'
  const named = /sessions\/([^/]+)/.exec(path)?.[1]
  // Read from the path with its case kept, so that the hint shows the ID as it is spelled; only
  // the comparison below lowers it.
  const current = /sessions\/([^/]+)/i.exec(plans)?.[1]
  if (named && current && named !== current.toLowerCase())
    return `Hint: Wrong session ID. Current session is "${current}".`
  if (path.includes(`/${USER_FOLDER_NAME}/workspaces/`) && !path.includes('/sessions/'))
    return 'Hint: Write to the session plans or data folder, not the workspace root.'
  return path.includes(`/${USER_FOLDER_NAME}/`)
    ? undefined
    : 'Hint: Files must be written to the session plans or data folder. Use plansFolderPath or dataFolderPath from <session_state>.'
}
