/*
 * Keeps a list of recent folders in local storage for each workspace. The array functions work on
 * copies and touch no storage; the ones that take a workspace id read the list, pass it through
 * them and write the result back.
 */
import { get, KEYS, set } from '../storage/local-storage'

/** How many folders a workspace remembers. */
const MAX_RECENT_WORKING_DIRS = 25

/**
 * The new path goes in front before duplicates are dropped, so a known folder moves up instead of
 * staying at its old place.
 */
export function addPathToRecentWorkingDirs(paths: readonly string[], path: string): string[] {
  return normalizeRecentWorkingDirs([path, ...paths])
}

export function removePathFromRecentWorkingDirs(paths: readonly string[], path: string): string[] {
  return paths.filter((each) => each !== path.trim())
}

export function normalizeRecentWorkingDirs(paths: readonly string[]): string[] {
  // Trimming has to come before the Set, or " /b " and "/b" would count as two folders. Cutting
  // comes last, so duplicates take up no places.
  const trimmed = paths.map((path) => path.trim()).filter(Boolean)
  return [...new Set(trimmed)].slice(0, MAX_RECENT_WORKING_DIRS)
}

/** The folders in which the user's agents have worked, the latest first. */
export function getRecentWorkingDirs(workspaceId?: string): string[] {
  const stored = get<unknown>(KEYS.recentWorkingDirs, [], workspaceId)
  return Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []
}

/**
 * Stores the list as it is given: trimming, duplicates and the limit are up to the caller.
 */
export function setRecentWorkingDirs(paths: string[], workspaceId?: string): string[] {
  set(KEYS.recentWorkingDirs, paths, workspaceId)
  return paths
}

/** Gives back what the workspace remembers now, like the next one. */
export function addRecentWorkingDir(path: string, workspaceId?: string): string[] {
  return setRecentWorkingDirs(
    addPathToRecentWorkingDirs(getRecentWorkingDirs(workspaceId), path),
    workspaceId,
  )
}

export function removeRecentWorkingDir(path: string, workspaceId?: string): string[] {
  return setRecentWorkingDirs(
    removePathFromRecentWorkingDirs(getRecentWorkingDirs(workspaceId), path),
    workspaceId,
  )
}
