import { randomUUID } from 'node:crypto'
import { rmSync, statSync } from 'node:fs'
import { basename, dirname, resolve } from 'node:path'
import { getCredentialManager } from '../../credentials/credential-manager'
import { findIconFile } from '../../icons/icon-files'
import { isIconUrl } from '../../icons/icon-values'
import { expandPath, toPortablePath } from '../../utils/paths'
import type { StoredConfig } from '../config-types'
import { loadStoredConfig, updateStoredConfig } from '../global-config'
import {
  isUsedWorkspace,
  looksLikeUserProjectDirectory,
  migrateExternalProjectWorkspace,
} from './managed-workspaces'
import { bringsContent } from './brought-content'
import { isProtectedWorkspace } from './protected-workspace'
import { createWorkspaceAtPath, loadWorkspaceConfig, updateWorkspaceConfig } from './workspace-folder'
import {
  discoverWorkspacesInDefaultLocation,
  extractWorkspaceSlugFromPath,
  generateSlug,
  getDefaultWorkspacesDir,
  getWorkspacePath,
  isManagedWorkspacePath,
  isValidWorkspace,
} from './workspace-paths'
import { giveOwnSlugs } from './workspace-slugs'
import type { RemoteServerConfig, Workspace } from './workspace-types'

/** The registered workspaces in display order, completed by what their own folders say. */
export function getWorkspaces(): Workspace[] {
  return loadStoredConfig()?.workspaces.map(toReadForm) ?? []
}

/** An id goes before a name. */
export function getWorkspaceByNameOrId(nameOrId: string): Workspace | undefined {
  const workspaces = getWorkspaces()
  return (
    workspaces.find((workspace) => workspace.id === nameOrId) ??
    workspaces.find((workspace) => workspace.name === nameOrId)
  )
}

/** The workspace that the folder is, or for which it is the project. */
export function findWorkspaceOfFolder(folder: string): Workspace | undefined {
  const path = expandPath(folder)
  const isOf = ({ rootPath }: Workspace) =>
    rootPath === path || loadWorkspaceConfig(rootPath)?.defaults?.workingDirectory === path
  return getWorkspaces().find(isOf)
}

export function getWorkspaceOrThrow(workspaceId: string): Workspace {
  const workspace = getWorkspaceByNameOrId(workspaceId)
  if (!workspace) throw new Error(`Workspace not found: ${workspaceId}`)
  return workspace
}

export function getActiveWorkspace(): Workspace | undefined {
  const config = loadStoredConfig()
  const active = config?.workspaces.find((workspace) => workspace.id === config.activeWorkspaceId)
  return active && toReadForm(active)
}

/** An id that is not registered changes nothing. */
export function setActiveWorkspace(workspaceId: string): void {
  updateStoredConfig((config) => {
    if (!config.workspaces.some((workspace) => workspace.id === workspaceId)) return false
    config.activeWorkspaceId = workspaceId
  })
}

export function toReadForm(entry: Workspace): Workspace {
  const config = loadWorkspaceConfig(entry.rootPath)
  // A folder from elsewhere can't say that it may not be removed.
  const own = isManagedWorkspacePath(entry.rootPath) ? config : undefined
  return {
    ...entry,
    name: config?.name || basename(entry.rootPath) || 'Untitled',
    iconUrl: resolveIconUrl(entry),
    kind: own?.kind ?? entry.kind,
    isProtected: own?.isProtected ?? entry.isProtected,
    pinned: config?.pinned ?? entry.pinned,
  }
}

function resolveIconUrl({ iconUrl, rootPath }: Workspace): string | undefined {
  if (iconUrl && isIconUrl(iconUrl)) return iconUrl
  const path = findIconFile(rootPath)
  if (!path) return iconUrl
  const stats = statSync(path, { throwIfNoEntry: false })
  // The time makes pages load the image anew when the file changes.
  return stats ? `file://${path}?t=${stats.mtimeMs}` : `file://${path}`
}

/** The underscore keeps an id apart from the names of managed folders, beside which its data folder lies. */
export function generateWorkspaceId(): string {
  return `workspace_${randomUUID()}`
}

export type NewWorkspace = Pick<Workspace, 'name' | 'rootPath'> & Partial<Workspace>

/**
 * Registers a folder, or updates the workspace that already stands for it. A user's project never becomes a workspace
 * folder itself: it gets a managed one, with the project as its working directory.
 */
export function addWorkspace(input: NewWorkspace): Workspace {
  let added: Workspace | undefined
  const rootPath = expandPath(input.rootPath)
  updateStoredConfig((config) => {
    added =
      renameWorkspaceOfProject(config, input, rootPath) ??
      updateRegistered(config, input, rootPath) ??
      register(config, input, rootPath)
    giveOwnSlugs(config.workspaces)
  })
  if (!added) throw new Error('No config found')
  return added
}

function renameWorkspaceOfProject(
  { workspaces }: StoredConfig,
  { name, remoteServer }: NewWorkspace,
  projectFolder: string,
): Workspace | undefined {
  for (const entry of workspaces) {
    const config = loadWorkspaceConfig(entry.rootPath)
    if (config?.defaults?.workingDirectory !== projectFolder) continue
    updateWorkspaceConfig(entry.rootPath, (own) => Object.assign(own, { name, slug: generateSlug(name) }))
    return Object.assign(entry, { name }, remoteServer && { remoteServer })
  }
  return undefined
}

function updateRegistered(
  { workspaces }: StoredConfig,
  input: NewWorkspace,
  rootPath: string,
): Workspace | undefined {
  const entry = workspaces.find((workspace) => workspace.rootPath === rootPath)
  if (!entry) return undefined
  const { id, createdAt, slug } = entry
  return Object.assign(entry, input, {
    id,
    createdAt,
    rootPath,
    // The keys of its sources are stored under it.
    slug,
    ...(entry.broughtContent && { broughtContent: 'unasked' }),
  })
}

function register(config: StoredConfig, input: NewWorkspace, rootPath: string): Workspace {
  const entry: Workspace = {
    ...input,
    id: generateWorkspaceId(),
    slug: extractWorkspaceSlugFromPath(rootPath, ''),
    rootPath,
    createdAt: Date.now(),
  }
  const isProject = looksLikeUserProjectDirectory(rootPath) && !isUsedWorkspace(rootPath)
  if (!isManagedWorkspacePath(rootPath) && (isProject || !isValidWorkspace(rootPath))) {
    const reservedPaths = new Set(config.workspaces.map((workspace) => resolve(workspace.rootPath)))
    migrateExternalProjectWorkspace(entry, reservedPaths)
  } else if (!isValidWorkspace(rootPath)) {
    createWorkspaceAtPath(rootPath, entry.name, {}, entry)
  } else if (!isManagedWorkspacePath(rootPath) && bringsContent(rootPath)) {
    entry.broughtContent = 'unasked'
  }
  takeFormerId(config, entry)
  config.workspaces.push(entry)
  if (config.workspaces.length === 1) config.activeWorkspaceId = entry.id
  return entry
}

/** The folder of a removed workspace, by the name that it had at last. */
export function findRemovedWorkspace(name: string): string | undefined {
  const isNamed = (folder: string) =>
    loadWorkspaceConfig(folder)?.name?.toLowerCase() === name.trim().toLowerCase()
  return Object.keys(loadStoredConfig()?.removedWorkspaces ?? {})
    .map((folder) => expandPath(folder))
    .find(isNamed)
}

/** Another workspace may lie there since the removal, such as the next client's, and must not get the former one's data source. */
function takeFormerId({ workspaces, removedWorkspaces = {} }: StoredConfig, entry: Workspace): void {
  const folder = toPortablePath(entry.rootPath)
  const former = removedWorkspaces[folder]
  delete removedWorkspaces[folder]
  if (!former?.ownId || former.ownId !== loadWorkspaceConfig(entry.rootPath)?.id) return
  if (!workspaces.some(({ id }) => id === former.id)) entry.id = former.id
}

/** Unregisters a workspace and forgets its secrets. Its folder, with the sessions, stays on the disk. */
export async function removeWorkspace(workspaceId: string): Promise<boolean> {
  let slug = ''
  const removed = updateStoredConfig((config) => {
    const entry = config.workspaces.find((workspace) => workspace.id === workspaceId)
    if (!entry || isProtectedWorkspace(entry) || isProtectedWorkspace(toReadForm(entry))) return false
    slug = entry.slug
    config.workspaces = config.workspaces.filter((workspace) => workspace !== entry)
    const former = { id: entry.id, ownId: loadWorkspaceConfig(entry.rootPath)?.id }
    config.removedWorkspaces = { ...config.removedWorkspaces, [toPortablePath(entry.rootPath)]: former }
    if (config.activeWorkspaceId === workspaceId) {
      config.activeWorkspaceId = config.workspaces[0]?.id ?? null
    }
  })
  if (!removed) return false
  deleteDataFolder(workspaceId)
  await getCredentialManager().deleteWorkspaceCredentials(workspaceId)
  // Sources keep theirs under it.
  await getCredentialManager().deleteWorkspaceCredentials(slug)
  return true
}

/** An id that stands in the file may be anything, so what is deleted must be a data folder and no workspace's own. */
function deleteDataFolder(workspaceId: string): void {
  const folder = resolve(getWorkspacePath(workspaceId))
  if (dirname(folder) !== resolve(getDefaultWorkspacesDir()) || isValidWorkspace(folder)) return
  if (getWorkspaces().some((workspace) => resolve(workspace.rootPath) === folder)) return
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch (error) {
    console.error(`[storage] Failed to delete workspace data directory: ${folder}`, error)
  }
}

/** Protected workspaces stay first, and those that are not named follow in their old order. */
export function reorderWorkspaces(orderedIds: string[]): boolean {
  let ordered = false
  updateStoredConfig((config) => {
    const { workspaces } = config
    const movable = workspaces.filter((workspace) => !isProtectedWorkspace(workspace))
    const named = [...new Set(orderedIds)].flatMap(
      (id) => movable.find((workspace) => workspace.id === id) ?? [],
    )
    if (!named.length && movable.length) return false
    ordered = true
    config.workspaces = [...new Set([...workspaces.filter(isProtectedWorkspace), ...named, ...movable])]
    return config.workspaces.some((workspace, i) => workspace !== workspaces[i])
  })
  return ordered
}

/** Registers the workspace folders of managed storage that the registry lacks. */
export function syncWorkspaces(): void {
  updateStoredConfig((config) => {
    const known = config.workspaces.length
    for (const rootPath of discoverWorkspacesInDefaultLocation()) {
      if (config.workspaces.some((workspace) => workspace.rootPath === rootPath)) continue
      const folder = loadWorkspaceConfig(rootPath)
      if (!folder) continue
      const isFree = !config.workspaces.some((workspace) => workspace.id === folder.id)
      config.workspaces.push({
        id: isFree && /^ws_[0-9a-f]{8}$/.test(folder.id) ? folder.id : generateWorkspaceId(),
        name: folder.name,
        slug: extractWorkspaceSlugFromPath(rootPath, ''),
        rootPath,
        createdAt: folder.createdAt ?? Date.now(),
        kind: folder.kind,
        isProtected: folder.isProtected,
        pinned: folder.pinned,
      })
    }
    if (config.workspaces.length === known) return false
    giveOwnSlugs(config.workspaces)
    config.activeWorkspaceId ??= config.workspaces[0]?.id ?? null
  })
}

/** False for an id that is not registered. */
export function updateWorkspaceRemoteServer(workspaceId: string, remoteServer: RemoteServerConfig): boolean {
  return updateStoredConfig((config) => {
    const entry = config.workspaces.find((workspace) => workspace.id === workspaceId)
    if (!entry) return false
    entry.remoteServer = remoteServer
  })
}
