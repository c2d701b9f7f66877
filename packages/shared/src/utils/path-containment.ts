import { isMissingFileError } from './stored-json'
import { lstatSync, realpathSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { isPathInsideOrEqual } from './paths'

/** Where a read or write of the path ends up, also when nothing is there yet. */
export function followLinks(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    const folder = dirname(path)
    return folder === path ? path : join(followLinks(folder), basename(path))
  }
}

/** A folder that came from elsewhere may hold one in place of a folder to which something may be written. */
export function isLink(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false
}

/** Whether the path lies in the folder, also once symbolic links are followed. For a path that exists. */
export function isPathWithinDirectory(path: string, folder: string): boolean {
  if (!isPathInsideOrEqual(folder, path)) return false
  const realFolder = realPathIfPresent(folder)
  const realPath = realPathIfPresent(path)
  return realFolder !== null && realPath !== null && isPathInsideOrEqual(realFolder, realPath)
}

/** Whether something made at the path would lie in the folder: its nearest existing ancestor decides. */
export function isPathWithinDirectoryForCreation(path: string, folder: string): boolean {
  if (!isPathInsideOrEqual(folder, path)) return false
  const realFolder = realPathIfPresent(folder)
  if (realFolder === null) return false
  if (isPresent(path)) return isPathWithinDirectory(path, folder)
  let ancestor = dirname(resolve(path))
  while (!isPresent(ancestor)) {
    if (dirname(ancestor) === ancestor) return false
    ancestor = dirname(ancestor)
  }
  const realAncestor = realPathOrNull(ancestor)
  return realAncestor !== null && isPathInsideOrEqual(realFolder, realAncestor)
}

/** An entry that can't be looked at counts as present, and then fails for want of a real path. */
function isPresent(path: string): boolean {
  try {
    lstatSync(path)
    return true
  } catch (error) {
    return !isMissingFileError(error)
  }
}

function realPathIfPresent(path: string): string | null {
  return isPresent(path) ? realPathOrNull(path) : resolve(path)
}

function realPathOrNull(path: string): string | null {
  try {
    return realpathSync(path)
  } catch {
    return null
  }
}
