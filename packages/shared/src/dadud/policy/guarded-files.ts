import { homedir } from 'node:os'
import { join, relative, sep } from 'node:path'
import { getConfigDir } from '../../config/user-folder'
import { followLinks, isPathWithinDirectoryForCreation } from '../../utils/path-containment'
import { isPathInsideOrEqual, normalizePath } from '../../utils/paths'

const WORKSPACE_FILES =
  /^(config|permissions|automations|messaging\/[^/]+|sources\/[^/]+\/(config|permissions))\.json(\.last-good)?$|^(sessions\/[^/]+\/session|automations-retry-queue)\.jsonl$/i
const OTHER_FILES = /\/(\.git(\/.*)?|\.gitconfig|\.orvan\/settings[^/]*\.json(\.last-good)?)$/i

/** Where an agent works. */
export interface AgentPlace {
  workspaceRootPath: string | undefined
  workingDirectory: string
}

/** Lies among the files of the app, which checks what is written there. */
export function isAppFile(path: string, workspaceRootPath: string | undefined): boolean {
  return [getConfigDir(), workspaceRootPath].some((folder) => folder && isInside(folder, path))
}

/** By its name, or where links lead. */
function isInside(folder: string, path: string): boolean {
  return isPathInsideOrEqual(folder, path) || isPathInsideOrEqual(followLinks(folder), followLinks(path))
}

/**
 * An agent that may edit without asking still asks before it writes such a file: one outside of its working folder, or
 * one that says what runs.
 */
export function isGuardedFile(path: string, place: AgentPlace): boolean {
  const folder = followLinks(place.workingDirectory)
  return !isPathWithinDirectoryForCreation(followLinks(path), folder) || saysWhatRuns(path, place)
}

/**
 * Such a file says what may run unasked, which programs others start, or whose chats the agent obeys, as those of the app,
 * the engine and git do.
 */
export function saysWhatRuns(path: string, { workspaceRootPath, workingDirectory }: AgentPlace): boolean {
  const folder = followLinks(workingDirectory)
  const target = followLinks(path)
  if ([path, target].some((name) => OTHER_FILES.test(normalizePath(name)))) return true
  const isInWorkspace = Boolean(workspaceRootPath && isInside(workspaceRootPath, path))
  if (workspaceRootPath && isInWorkspace) {
    const names = [relative(workspaceRootPath, path), relative(followLinks(workspaceRootPath), target)]
    if (names.some((name) => WORKSPACE_FILES.test(normalizePath(name)))) return true
  }
  // Most workspaces lie among the app's own files.
  const isFreeHere = isInWorkspace && isInside(getConfigDir(), workspaceRootPath!)
  return (isInside(getConfigDir(), path) && !isFreeHere) || isSettingOfUser(target, folder)
}

/** For who works in the home folder itself: what is hidden there starts programs, and lets others in. */
function isSettingOfUser(target: string, workingDirectory: string): boolean {
  const home = followLinks(homedir())
  const [entry = ''] = relative(home, target).split(sep)
  return entry.startsWith('.') && entry !== '..' && !isPathInsideOrEqual(join(home, entry), workingDirectory)
}
