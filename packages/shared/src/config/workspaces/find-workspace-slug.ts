import { basename } from 'node:path'
import { isAbsent } from '../../utils/regular-files'
import { shortHash } from '../../utils/safe-name'
import { getConfigPath, loadStoredConfig } from '../global-config'

/** What the workspace goes by. Also a folder that nobody has registered never gets the name of another workspace. */
export function findWorkspaceSlug(rootPath: string): string {
  const config = loadStoredConfig()
  const name = basename(rootPath)
  const ownName = `${name}-${shortHash(rootPath)}`
  // A file that can't be read now doesn't say that the name is free.
  if (!config && !isAbsent(getConfigPath())) return ownName
  const workspaces = config?.workspaces ?? []
  const registered = workspaces.find((workspace) => workspace.rootPath === rootPath)
  return registered?.slug ?? (workspaces.some((workspace) => workspace.slug === name) ? ownName : name)
}
