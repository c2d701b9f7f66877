import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { downloadIcon } from '../icons/icon-files'
import { ICON_EXTENSIONS, needsIconDownload } from '../icons/icon-values'
import { DEFAULT_ICON_SVGS } from './default-status-icons'
import type { StatusConfig } from './status-types'

const STATUS_ICONS_DIR = 'statuses/icons'

/** Writes the built-in drawings that are missing. A workspace that can't be written goes without them. */
export function ensureDefaultIconFiles(workspaceRootPath: string): void {
  const folder = join(workspaceRootPath, STATUS_ICONS_DIR)
  const missing = Object.entries(DEFAULT_ICON_SVGS).filter(([id]) => !existsSync(join(folder, `${id}.svg`)))
  if (missing.length === 0) return
  try {
    mkdirSync(folder, { recursive: true })
    for (const [id, svg] of missing) writeFileSync(join(folder, `${id}.svg`), svg)
  } catch (error) {
    debug('[ensureDefaultIconFiles] Failed to write the icons of statuses:', error)
  }
}

export function findStatusIcon(workspaceRootPath: string, statusId: string): string | undefined {
  return iconPaths(workspaceRootPath, statusId).find((path) => existsSync(path))
}

/** None for an id that would lead out of the icons folder: the status file may have been written by anyone. */
function iconPaths(workspaceRootPath: string, statusId: string): string[] {
  if (/[/\\]/.test(statusId)) return []
  return ICON_EXTENSIONS.map((extension) => join(workspaceRootPath, STATUS_ICONS_DIR, statusId + extension))
}

export function statusNeedsIconDownload(
  workspaceRootPath: string,
  status: Pick<StatusConfig, 'id' | 'icon'>,
): boolean {
  return needsIconDownload(status.icon, findStatusIcon(workspaceRootPath, status.id))
}

/** Stores the image as the status's only icon file, and gives its path; null when it can't be had. */
export async function downloadStatusIcon(
  workspaceRootPath: string,
  statusId: string,
  url: string,
): Promise<string | null> {
  const paths = iconPaths(workspaceRootPath, statusId)
  if (!paths.length) return null
  const folder = join(workspaceRootPath, STATUS_ICONS_DIR)
  mkdirSync(folder, { recursive: true })
  const downloaded = await downloadIcon(folder, url, 'Statuses', `.download-${randomUUID()}`)
  if (!downloaded) return null
  const path = join(folder, statusId + extname(downloaded))
  try {
    for (const other of paths) if (other !== path) rmSync(other, { force: true })
    renameSync(downloaded, path)
  } catch (error) {
    debug(`[downloadStatusIcon] Failed to rename icon for ${statusId}:`, error)
    return downloaded
  }
  debug(`[downloadStatusIcon] Icon saved for ${statusId}: ${path}`)
  return path
}
