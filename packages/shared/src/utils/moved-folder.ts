import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, relative, sep } from 'node:path'
import { isPathInsideOrEqual } from './paths'

/** Where a folder is now whose workspace was moved, with all that lies in it, or with the whole home folder. */
export function findMovedFolder(folder: string, formerWorkspace: string, workspace: string): string {
  if (isPathInsideOrEqual(formerWorkspace, folder)) return join(workspace, relative(formerWorkspace, folder))
  const placeInHome = sep + relative(homedir(), workspace)
  const formerHome = formerWorkspace.endsWith(placeInHome) && formerWorkspace.slice(0, -placeInHome.length)
  if (!formerHome || formerHome === homedir() || !isPathInsideOrEqual(formerHome, folder)) return folder
  const moved = join(homedir(), relative(formerHome, folder))
  return existsSync(moved) ? moved : folder
}
