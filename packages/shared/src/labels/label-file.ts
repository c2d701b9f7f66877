import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { migrateLabelColors } from '../colors/color-migration'
import { loadStoredJson, replaceStoredJson } from '../utils/stored-json'
import { getDefaultLabelConfig } from './default-labels'
import { findLabelById, flattenLabels } from './label-tree'
import type { LabelConfig, WorkspaceLabelConfig } from './label-types'

export const LABEL_CONFIG_FILE = 'labels/config.json'

/**
 * The workspace's label tree, read anew; the default tree when the file is missing (then written) or damaged. Raises when
 * it can't be read now.
 */
export function loadLabelConfig(workspaceRootPath: string): WorkspaceLabelConfig {
  const path = join(workspaceRootPath, LABEL_CONFIG_FILE)
  const config = loadStoredJson<WorkspaceLabelConfig>(path, isLabelConfig, { keepsCopy: true })
  if (!config) {
    const defaults = getDefaultLabelConfig()
    // A workspace folder that is away for now, as on a drive not mounted, must not come back as a new one.
    if (existsSync(workspaceRootPath) && !existsSync(path)) {
      debug('[loadLabelConfig] No config found, seeding with default labels')
      saveLabelConfig(workspaceRootPath, defaults)
    }
    return defaults
  }
  if (migrateLabelColors(config)) {
    debug('[loadLabelConfig] Migrated old color format, writing back')
    try {
      saveLabelConfig(workspaceRootPath, config)
    } catch {
      // The tree is good all the same; the next load tries again.
    }
  }
  return config
}

/** Raises when the file can't be written. */
export function saveLabelConfig(workspaceRootPath: string, config: WorkspaceLabelConfig): void {
  const path = join(workspaceRootPath, LABEL_CONFIG_FILE)
  try {
    if (!existsSync(dirname(path))) mkdirSync(dirname(path))
    replaceStoredJson(path, config, isLabelConfig, { keepsCopy: true })
  } catch (error) {
    debug('[saveLabelConfig] Failed to save config:', error)
    throw error
  }
}

function isLabelConfig(value: unknown): value is WorkspaceLabelConfig {
  return isRecord(value) && isLabelList(value.labels)
}

function isLabelList(value: unknown): boolean {
  return (
    Array.isArray(value) &&
    value.every((node) => isRecord(node) && (node.children == null || isLabelList(node.children)))
  )
}

export function listLabels(workspaceRootPath: string): LabelConfig[] {
  return loadLabelConfig(workspaceRootPath).labels
}

export function listLabelsFlat(workspaceRootPath: string): LabelConfig[] {
  return flattenLabels(listLabels(workspaceRootPath))
}

export function getLabel(workspaceRootPath: string, labelId: string): LabelConfig | null {
  return findLabelById(listLabels(workspaceRootPath), labelId) ?? null
}

export function isValidLabelId(workspaceRootPath: string, labelId: string): boolean {
  return getLabel(workspaceRootPath, labelId) !== null
}
