import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { migrateStatusColors } from '../colors/color-migration'
import { loadStoredJson, replaceStoredJson } from '../utils/stored-json'
import { FALLBACK_STATUS_ID, getDefaultStatusConfig } from './default-statuses'
import { ensureDefaultIconFiles } from './status-icons'
import type { StatusCategory, StatusConfig, WorkspaceStatusConfig } from './status-types'

const STATUS_CONFIG_DIR = 'statuses'
export const STATUS_CONFIG_FILE = 'statuses/config.json'

export const REQUIRED_STATUS_IDS = ['todo', 'done', 'cancelled']

/**
 * The workspace's statuses, read anew; the default ones when the file is missing or damaged. Raises when it can't be read
 * now.
 */
export function loadStatusConfig(workspaceRootPath: string): WorkspaceStatusConfig {
  // A workspace folder that is away for now, as on a drive not mounted, must not come back as an empty one.
  if (!existsSync(workspaceRootPath)) return getDefaultStatusConfig()
  ensureDefaultIconFiles(workspaceRootPath)
  const path = join(workspaceRootPath, STATUS_CONFIG_FILE)
  const config = loadStoredJson<WorkspaceStatusConfig>(path, isStatusConfig, { keepsCopy: true })
  if (!config) return getDefaultStatusConfig()
  if (migrateStatusColors(config)) {
    debug('[loadStatusConfig] Migrated old color format, writing back')
    try {
      saveStatusConfig(workspaceRootPath, config)
    } catch {
      // The list is good all the same; the next load tries again.
    }
  }
  return config
}

/** Raises when the file can't be written. */
export function saveStatusConfig(workspaceRootPath: string, config: WorkspaceStatusConfig): void {
  const folder = join(workspaceRootPath, STATUS_CONFIG_DIR)
  try {
    if (!existsSync(folder)) mkdirSync(folder)
    replaceStoredJson(join(workspaceRootPath, STATUS_CONFIG_FILE), config, isStatusConfig, {
      keepsCopy: true,
    })
  } catch (error) {
    console.error('[saveStatusConfig] Failed to save config:', error)
    throw error
  }
}

function isStatusConfig(value: unknown): value is WorkspaceStatusConfig {
  const statuses = (value as WorkspaceStatusConfig | null)?.statuses
  return (
    Array.isArray(statuses) &&
    statuses.every((status) => typeof status === 'object' && (status as unknown) !== null) &&
    REQUIRED_STATUS_IDS.every((id) => statuses.some((status) => status.id === id && status.isFixed === true))
  )
}

/** In display order. */
export function listStatuses(workspaceRootPath: string): StatusConfig[] {
  return loadStatusConfig(workspaceRootPath).statuses.toSorted((a, b) => a.order - b.order)
}

export function getStatus(workspaceRootPath: string, statusId: string): StatusConfig | null {
  return loadStatusConfig(workspaceRootPath).statuses.find((status) => status.id === statusId) ?? null
}

export function isValidStatusId(workspaceRootPath: string, statusId: string): boolean {
  return getStatus(workspaceRootPath, statusId) !== null
}

export function getStatusCategory(workspaceRootPath: string, statusId: string): StatusCategory | null {
  return getStatus(workspaceRootPath, statusId)?.category ?? null
}

/** The status to show for a session: its own, unless the workspace no longer has it. */
export function validateSessionStatus(workspaceRootPath: string, status: string | undefined): string {
  if (!status) return FALLBACK_STATUS_ID
  try {
    if (isValidStatusId(workspaceRootPath, status)) return status
  } catch {
    // Whether the workspace has it can't be told now.
    return status
  }
  console.warn(
    `[validateSessionStatus] Invalid status '${status}' for workspace, falling back to '${FALLBACK_STATUS_ID}'. The status may have been deleted.`,
  )
  return FALLBACK_STATUS_ID
}
