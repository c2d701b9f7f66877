import { basename } from 'node:path'
import { shortHash } from '../../utils/safe-name'
import { loadStoredConfig } from '../global-config'

/** What the workspace goes by. Also a folder that nobody has registered never gets the name of another workspace. */
export function findWorkspaceSlug(rootPath: string): string {
  const workspaces = loadStoredConfig()?.workspaces ?? []
  const registered = workspaces.find((workspace) => workspace.rootPath === rootPath)
  if (registered) return registered.slug
  const name = basename(rootPath)
  return workspaces.some(({ slug }) => slug === name) ? `${name}-${shortHash(rootPath)}` : name
}
