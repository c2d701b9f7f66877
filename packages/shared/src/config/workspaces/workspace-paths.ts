import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { isPathInsideOrEqual } from '../../utils/paths'
import { isAbsent } from '../../utils/regular-files'
import { getConfigDir } from '../user-folder'

/** Managed workspaces, those whose folder the app itself made, live in this folder. */
export function getDefaultWorkspacesDir(): string {
  return join(getConfigDir(), 'workspaces')
}

export function ensureDefaultWorkspacesDir(): void {
  mkdirSync(getDefaultWorkspacesDir(), { recursive: true })
}

export function isManagedWorkspacePath(path: string): boolean {
  const folder = getDefaultWorkspacesDir()
  return isPathInsideOrEqual(folder, path) && resolve(path) !== resolve(folder)
}

/** The folder of what the app itself keeps about a workspace; not the workspace's own folder. */
export function getWorkspacePath(workspaceId: string): string {
  return join(getDefaultWorkspacesDir(), workspaceId)
}

export function getWorkspaceSourcesPath(rootPath: string): string {
  return join(rootPath, 'sources')
}

export function getWorkspaceSessionsPath(rootPath: string): string {
  return join(rootPath, 'sessions')
}

export function getWorkspaceSkillsPath(rootPath: string): string {
  return join(rootPath, 'skills')
}

/** Also when its configuration can't be looked at now: it must not get a new one, nor be deleted. */
export function isValidWorkspace(rootPath: string): boolean {
  return !isAbsent(join(rootPath, 'config.json'))
}

export function listSubdirNames(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map((entry) => entry.name)
  } catch {
    return []
  }
}

export function countSubdirs(folder: string): number {
  return listSubdirNames(folder).length
}

export function discoverWorkspacesInDefaultLocation(): string[] {
  const folder = getDefaultWorkspacesDir()
  return listSubdirNames(folder)
    .map((name) => join(folder, name))
    .filter(isValidWorkspace)
}

/** The slug in a workspace's own config and, mostly, the name of its folder. */
export function generateSlug(name: string): string {
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 50)
  return slug || 'workspace'
}

/** A registered workspace goes by the name of its folder. */
export function extractWorkspaceSlugFromPath(rootPath: string, fallback: string): string {
  return basename(rootPath) || fallback
}

/** The path for a new workspace folder, at which nothing exists and which `isReserved` leaves free. */
export function generateUniqueWorkspacePath(
  name: string,
  parentFolder: string,
  isReserved: (path: string) => boolean = () => false,
): string {
  const path = join(parentFolder, generateSlug(name))
  let free = path
  for (let i = 2; existsSync(free) || isReserved(free); i++) free = `${path}-${i}`
  return free
}
