import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { LABEL_CONFIG_FILE } from '../labels/label-file'
import { isRecordOf, isText } from '../utils/field-checks'
import { atomicWriteFileSync } from '../utils/json-files'
import { loadStoredJson, readStoredJson, replaceStoredJson } from '../utils/stored-json'
import type { ViewConfig, ViewsConfig } from './view-types'

const VIEWS_FILE = 'views.json'

/** A fresh list on every call. */
export function getDefaultViews(): ViewConfig[] {
  return [
    {
      id: 'view-new',
      name: 'New',
      description: 'Sessions with unread messages',
      color: 'accent',
      expression: 'hasUnread == true',
    },
    {
      id: 'view-plan',
      name: 'Plan',
      description: 'Sessions with a pending plan awaiting approval',
      color: 'info',
      expression: 'hasPendingPlan == true',
    },
    {
      id: 'view-explore',
      name: 'Explore',
      description: 'Sessions in Explore (read-only) mode',
      color: 'foreground/50',
      expression: 'permissionMode == "safe"',
    },
    {
      id: 'view-processing',
      name: 'Processing',
      description: 'Sessions where the agent is currently running',
      color: 'success',
      expression: 'isProcessing == true',
    },
  ]
}

/**
 * The workspace's views, read anew; a missing file is made from the views of older versions or the default ones. Raises
 * when they can't be read now.
 */
function loadViewsConfig(workspaceRootPath: string): ViewsConfig {
  const path = join(workspaceRootPath, VIEWS_FILE)
  const defaults: ViewsConfig = { version: 1, views: getDefaultViews() }
  const stored = loadStoredJson<ViewsConfig>(path, isRecord, { keepsCopy: true })
  if (stored) return stored
  if (!existsSync(path)) {
    // A workspace folder that is away for now, as on a drive not mounted, is no new workspace.
    if (!existsSync(workspaceRootPath)) return defaults
    const migrated = migrateFromSmartLabels(workspaceRootPath)
    if (migrated) {
      debug('[loadViewsConfig] Migrated from legacy smartLabels')
      return migrated
    }
    debug('[loadViewsConfig] No config found, seeding with default views')
    saveViewsConfig(workspaceRootPath, defaults)
    return defaults
  }
  return defaults
}

/** Raises when the file can't be written. */
function saveViewsConfig(workspaceRootPath: string, config: ViewsConfig): void {
  try {
    replaceStoredJson(join(workspaceRootPath, VIEWS_FILE), config, isRecord, { keepsCopy: true })
  } catch (error) {
    debug('[saveViewsConfig] Failed to save config:', error)
    throw error
  }
}

/** Moves the views that older versions kept in the label file; null when there are none to move. */
function migrateFromSmartLabels(workspaceRootPath: string): ViewsConfig | null {
  const labelPath = join(workspaceRootPath, LABEL_CONFIG_FILE)
  if (!existsSync(labelPath)) return null
  let config: ViewsConfig
  let otherKeys: Record<string, unknown>
  try {
    const { smartLabels, ...rest } = readStoredJson<{ smartLabels?: ViewConfig[] }>(labelPath, isRecord) ?? {}
    if (!Array.isArray(smartLabels)) return null
    otherKeys = rest
    config = {
      version: 1,
      views: smartLabels.map((view) => ({ ...view, id: view.id.replace(/^smart-/, 'view-') })),
    }
    saveViewsConfig(workspaceRootPath, config)
  } catch (error) {
    debug('[migrateFromSmartLabels] Nothing migrated:', error)
    return null
  }
  try {
    atomicWriteFileSync(labelPath, JSON.stringify(otherKeys, null, 2))
  } catch (error) {
    // The views are safe in their own file; the old ones are never read again.
    debug('[migrateFromSmartLabels] The old views stay in the label file:', error)
  }
  return config
}

export function listViews(workspaceRootPath: string): ViewConfig[] {
  const { views } = loadViewsConfig(workspaceRootPath)
  return Array.isArray(views)
    ? views.filter(isRecordOf({ id: isText, name: isText, expression: isText }))
    : []
}

export function saveViews(workspaceRootPath: string, views: ViewConfig[]): void {
  saveViewsConfig(workspaceRootPath, { ...loadViewsConfig(workspaceRootPath), views })
}
