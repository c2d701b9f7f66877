import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import { getWorkspaceSourcesPath } from '../config/workspaces/workspace-paths'
import { downloadIcon, findIconFile } from '../icons/icon-files'
import { needsIconDownload } from '../icons/icon-values'
import { expandPath } from '../utils/paths'
import { tellLeftOut } from '../utils/storage-problems'
import { peekStoredJson } from '../utils/stored-json'
import { loadSourceGuide } from './source-guide'
import { getSourcePath } from './source-paths'
import type { FolderSourceConfig, LoadedSource } from './source-types'
import { findWorkspaceSlug } from '../config/workspaces/find-workspace-slug'

/** Null for a folder without a readable configuration. What the file holds is checked when it is saved, not here. */
export function loadSourceConfig(workspaceRoot: string, slug: string): FolderSourceConfig | null {
  try {
    const path = join(getSourcePath(workspaceRoot, slug), 'config.json')
    const config = peekStoredJson<FolderSourceConfig>(path, isRecord, { keepsCopy: true })
    if (config?.type === 'local' && config.local?.path) config.local.path = expandPath(config.local.path)
    // A copied folder still states the name of the first one, whose files would be written and deleted by it.
    return config ? { ...config, slug } : null
  } catch {
    return null
  }
}

/** Whoever loads many finds out once what the workspace goes by: that takes a look into the app's settings. */
export function loadSource(
  workspaceRoot: string,
  slug: string,
  workspaceId = findWorkspaceSlug(workspaceRoot),
): LoadedSource | null {
  const config = loadSourceConfig(workspaceRoot, slug)
  if (!config) return null
  const folderPath = getSourcePath(workspaceRoot, slug)
  const iconPath = findIconFile(folderPath)
  return {
    config,
    guide: loadSourceGuide(workspaceRoot, slug),
    folderPath,
    workspaceRootPath: workspaceRoot,
    workspaceId,
    ...(iconPath && { iconPath }),
  }
}

export function loadWorkspaceSources(workspaceRoot: string): LoadedSource[] {
  ensureSourcesDir(workspaceRoot)
  const folder = getWorkspaceSourcesPath(workspaceRoot)
  if (!existsSync(folder)) return []
  const workspaceId = findWorkspaceSlug(workspaceRoot)
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .flatMap(({ name }) => {
      const source = loadSource(workspaceRoot, name, workspaceId)
      if (source) return source
      const file = join(folder, name, 'config.json')
      if (existsSync(file)) tellLeftOut(file)
      debug(`[loadWorkspaceSources] Skipping invalid or unreadable source directory: ${name}`)
      return []
    })
}

/** A workspace folder that is away for now, as on a drive not mounted, must not come back as an empty one. */
export function ensureSourcesDir(workspaceRoot: string): void {
  const folder = getWorkspaceSourcesPath(workspaceRoot)
  if (existsSync(workspaceRoot) && !existsSync(folder)) mkdirSync(folder)
}

export function sourceNeedsIconDownload(
  workspaceRoot: string,
  slug: string,
  config: FolderSourceConfig,
): boolean {
  return needsIconDownload(config.icon, findIconFile(getSourcePath(workspaceRoot, slug)))
}

export function downloadSourceIcon(
  workspaceRoot: string,
  slug: string,
  iconUrl: string,
): Promise<string | null> {
  return downloadIcon(getSourcePath(workspaceRoot, slug), iconUrl, 'Sources')
}
