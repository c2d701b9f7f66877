import { errorText } from '@lumet/core/error-text'
import { createLogger } from '@lumet/core/scoped-logger'
import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import {
  createWorkspaceAtPath,
  loadWorkspaceConfig,
  saveWorkspaceConfig,
  updateWorkspaceConfig,
} from './workspace-folder'
import {
  countSubdirs,
  discoverWorkspacesInDefaultLocation,
  ensureDefaultWorkspacesDir,
  extractWorkspaceSlugFromPath,
  generateSlug,
  generateUniqueWorkspacePath,
  getDefaultWorkspacesDir,
  getWorkspaceSessionsPath,
  isManagedWorkspacePath,
  isValidWorkspace,
} from './workspace-paths'
import type { Workspace, WorkspaceConfig } from './workspace-types'

const log = createLogger('config')

const PROJECT_DIRECTORY_MARKERS = [
  '.git',
  '.hg',
  '.svn',
  'package.json',
  'pyproject.toml',
  'Cargo.toml',
  'go.mod',
  'pom.xml',
  'build.gradle',
  'build.gradle.kts',
  '.orvan',
  '.vscode',
]

export function isExistingDirectory(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false
}

export function looksLikeUserProjectDirectory(path: string): boolean {
  return PROJECT_DIRECTORY_MARKERS.some((name) => existsSync(join(path, name)))
}

/** Many a project has a `config.json` of its own, which says nothing about a workspace. */
function loadOwnConfig(rootPath: string): WorkspaceConfig | null {
  const config = loadWorkspaceConfig(rootPath)
  return typeof config?.id === 'string' && config.id.startsWith('ws_') ? config : null
}

/** Sessions that lie in the folder would no longer be listed if the workspace got another one. */
function holdsSessions(rootPath: string): boolean {
  return countSubdirs(getWorkspaceSessionsPath(rootPath)) > 0
}

/** Whether a project's folder may be registered as the workspace's own folder, where it lies. */
export function isUsedWorkspace(rootPath: string): boolean {
  return loadOwnConfig(rootPath) !== null && holdsSessions(rootPath)
}

/**
 * A folder of the user's that is away or empty may come back, as one on a drive that is not mounted. So may one that
 * can't be examined now.
 */
export function needsPreparation({ rootPath }: Workspace): boolean {
  try {
    if (isValidWorkspace(rootPath) || !isExistingDirectory(rootPath)) return false
    return isManagedWorkspacePath(rootPath) || readdirSync(rootPath).length > 0
  } catch (error) {
    log.debug(`The workspace folder ${rootPath} can't be examined:`, errorText(error))
    return false
  }
}

/**
 * Makes sure that a registered workspace has a usable folder: one that lost its config gets a new one, and an entry that
 * points at the user's own files gets a managed folder, with those files as its working directory. Nothing in the old
 * folder changes. True when the entry now points at another folder.
 */
export function prepareWorkspace(entry: Workspace, reservedPaths: Set<string>): boolean {
  if (!needsPreparation(entry)) return false
  if (isManagedWorkspacePath(entry.rootPath) || holdsSessions(entry.rootPath)) {
    createWorkspaceAtPath(entry.rootPath, entry.name, {}, entry)
    return false
  }
  migrateExternalProjectWorkspace(entry, reservedPaths)
  return true
}

export function migrateExternalProjectWorkspace(entry: Workspace, reservedPaths: Set<string>): void {
  const projectFolder = entry.rootPath
  mkdirSync(projectFolder, { recursive: true })
  const rootPath =
    reuseFormerFolder(entry, reservedPaths) ?? createManagedFolder(entry, projectFolder, reservedPaths)
  reservedPaths.delete(resolve(projectFolder))
  entry.rootPath = rootPath
  entry.slug = extractWorkspaceSlugFromPath(rootPath, entry.id)
  reservedPaths.add(resolve(rootPath))
}

/** A workspace that was removed leaves its folder, with the sessions; they come back when its project is opened again. */
function reuseFormerFolder({ name, rootPath }: Workspace, reservedPaths: Set<string>): string | undefined {
  const sizeOf = (folder: string): number => countSubdirs(getWorkspaceSessionsPath(folder))
  const [folder] = discoverWorkspacesInDefaultLocation()
    .filter((folder) => !reservedPaths.has(resolve(folder)))
    .filter((folder) => loadWorkspaceConfig(folder)?.defaults?.workingDirectory === rootPath)
    .sort((a, b) => sizeOf(b) - sizeOf(a))
  // The project's own name is what pages offer: nobody typed it.
  if (folder && name !== basename(rootPath))
    updateWorkspaceConfig(folder, (config) => Object.assign(config, { name }))
  return folder
}

function createManagedFolder(entry: Workspace, projectFolder: string, reservedPaths: Set<string>): string {
  const oldConfig = loadOwnConfig(projectFolder)
  const rootPath = allocateManagedWorkspacePath(entry, reservedPaths)
  const defaults = { ...oldConfig?.defaults, workingDirectory: projectFolder }
  const config = createWorkspaceAtPath(rootPath, entry.name, defaults, entry)
  if (oldConfig) {
    saveWorkspaceConfig(rootPath, {
      ...oldConfig,
      name: entry.name || oldConfig.name,
      slug: generateSlug(entry.name || oldConfig.name || basename(rootPath)),
      defaults: config.defaults,
    })
  }
  return rootPath
}

/** A free folder for the workspace. One that exists is never taken, registered or not. */
export function allocateManagedWorkspacePath(
  entry: Pick<Workspace, 'name' | 'slug' | 'rootPath'>,
  reservedPaths: ReadonlySet<string>,
): string {
  ensureDefaultWorkspacesDir()
  const folder = getDefaultWorkspacesDir()
  const isReserved = (path: string): boolean => reservedPaths.has(resolve(path))
  const slug = generateSlug(entry.slug || entry.name || basename(entry.rootPath))
  const preferred = join(folder, slug)
  if (!existsSync(preferred) && !isReserved(preferred)) return preferred
  return generateUniqueWorkspacePath(entry.name || slug, folder, isReserved)
}
