/*
 * Creates, reads and changes the configuration in a workspace's folder. What is read goes through
 * `toWorkspaceConfig`, which normalizes older or odd values and expands the working directory;
 * `saveWorkspaceConfig` makes that path portable again before writing. Changes to an existing
 * configuration run through `updateWorkspaceConfig`, which reads, changes and saves under one file
 * lock. The theme, name and defaults setters build on it, and the summaries build on the plain
 * read.
 */
import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { normalizeCyclablePermissionModes, parsePermissionMode } from '../../dadud/permission-mode'
import { normalizeThinkingLevel } from '../../dadud/thinking-level'
import { getDefaultLabelConfig } from '../../labels/default-labels'
import { LABEL_CONFIG_FILE, saveLabelConfig } from '../../labels/label-file'
import { getDefaultStatusConfig } from '../../statuses/default-statuses'
import { saveStatusConfig, STATUS_CONFIG_FILE } from '../../statuses/status-file'
import { ensureDefaultIconFiles } from '../../statuses/status-icons'
import { dropOddFields, isText } from '../../utils/field-checks'
import { withFileLockSync } from '../../utils/file-lock'
import { expandPath, toPortablePath } from '../../utils/paths'
import { isAbsent } from '../../utils/regular-files'
import { loadStoredJson, peekStoredJson, replaceStoredJson } from '../../utils/stored-json'
import { loadConfigDefaults } from '../config-defaults'
import {
  countSubdirs,
  generateSlug,
  isManagedWorkspacePath,
  getWorkspaceSessionsPath,
  getWorkspaceSourcesPath,
  isValidWorkspace,
  listSubdirNames,
} from './workspace-paths'
import type { WorkspaceConfig, WorkspaceDefaults } from './workspace-types'

const log = createLogger('workspace-storage')

const CONFIG_FILE = 'config.json'
/**
 * One to 64 letters, digits, underscores or hyphens: `ocean-dark` fits, while `../x` doesn't, so
 * an id can't contain a path.
 */
const COLOR_THEME_ID = /^[a-zA-Z0-9_-]{1,64}$/

/** The workspace's own configuration; null when the folder has none that can be read. To change it, see below. */
export function loadWorkspaceConfig(rootPath: string): WorkspaceConfig | null {
  // Any failure ends as null with a warning, so null here doesn't prove that the file is missing.
  // `readWorkspaceConfig` lets the error through instead, which keeps an update from mistaking an
  // unreadable file for none.
  try {
    // Elsewhere the file may be a project's own.
    const keepsCopy = isManagedWorkspacePath(rootPath)
    return toWorkspaceConfig(
      peekStoredJson<WorkspaceConfig>(join(rootPath, CONFIG_FILE), isRecord, { keepsCopy }),
    )
  } catch (error) {
    log.warn(`Could not read the configuration of ${rootPath}:`, error)
    return null
  }
}

/** Null when there is none, or a damaged one; raises when it can't be read now. */
function readWorkspaceConfig(rootPath: string): WorkspaceConfig | null {
  return toWorkspaceConfig(
    loadStoredJson<WorkspaceConfig>(join(rootPath, CONFIG_FILE), isRecord, { keepsCopy: true }),
  )
}

/**
 * Works on the object in place and returns the same one. Keys it doesn't know are left alone, so
 * they survive a load followed by a save.
 */
function toWorkspaceConfig(config: WorkspaceConfig | undefined): WorkspaceConfig | null {
  if (!config) return null
  dropOddFields(config, { name: isText })
  // From here on `defaults` is an object, which the checks below rely on.
  if (!isRecord(config.defaults)) config.defaults = createBareDefaults()
  const defaults: Partial<WorkspaceDefaults> = config.defaults
  if (typeof defaults.workingDirectory === 'string') {
    defaults.workingDirectory = expandPath(defaults.workingDirectory)
  }
  // Asking with `in` avoids adding the key where it was absent. An unknown mode becomes undefined,
  // which JSON leaves out at the next save.
  if ('permissionMode' in defaults) {
    defaults.permissionMode = parsePermissionMode(defaults.permissionMode) ?? undefined
  }
  if (Array.isArray(defaults.cyclablePermissionModes)) {
    defaults.cyclablePermissionModes = normalizeCyclablePermissionModes(defaults.cyclablePermissionModes)
  }
  if ('thinkingLevel' in defaults) defaults.thinkingLevel = normalizeThinkingLevel(defaults.thinkingLevel)
  return config
}

function createBareDefaults(): WorkspaceDefaults {
  return { cyclablePermissionModes: normalizeCyclablePermissionModes([]), enabledSourceSlugs: [] }
}

/** Raises when the file can't be written. */
export function saveWorkspaceConfig(rootPath: string, config: WorkspaceConfig): void {
  mkdirSync(rootPath, { recursive: true })
  // A copy is written, so the caller's object keeps its absolute path and its old time:
  // `/home/u/x` there is `~/x` in the file when `/home/u` is the home folder. An `updatedAt` that
  // the caller passes is always replaced.
  const stored = { ...config, updatedAt: Date.now() }
  if (config.defaults?.workingDirectory) {
    stored.defaults = {
      ...config.defaults,
      workingDirectory: toPortablePath(config.defaults.workingDirectory),
    }
  }
  replaceStoredJson(join(rootPath, CONFIG_FILE), stored, isRecord, { keepsCopy: true })
}

/**
 * Changes the configuration as it stands at this moment; false when the folder has none that can be used. Raises when it
 * can't be read now.
 */
export function updateWorkspaceConfig(rootPath: string, change: (config: WorkspaceConfig) => void): boolean {
  // Asked before locking, so a folder that is no workspace is answered without taking a lock.
  if (!isValidWorkspace(rootPath)) return false
  return withFileLockSync(join(rootPath, CONFIG_FILE), () => {
    // The read must happen inside the lock: a configuration read earlier could miss another
    // update, and saving it would undo that one.
    const config = readWorkspaceConfig(rootPath)
    if (!config) return false
    // The callback edits the object in place and its result is ignored. When it raises, nothing is
    // saved.
    change(config)
    saveWorkspaceConfig(rootPath, config)
    return true
  })
}

/** Changes what new sessions of the workspace start from. */
export function updateWorkspaceDefaults(
  rootPath: string,
  change: (defaults: WorkspaceDefaults) => void,
): boolean {
  return updateWorkspaceConfig(rootPath, (config) => {
    // `??=` also puts the new object into `config`, so that what the callback sets is saved with
    // it.
    change((config.defaults ??= createBareDefaults()))
  })
}

/**
 * Makes the folder a workspace, with the default statuses and labels unless it has its own. Raises when the defaults
 * of new workspaces can't be read or a file can't be written.
 */
export function createWorkspaceAtPath(
  rootPath: string,
  name: string,
  defaults: Partial<WorkspaceDefaults> = {},
  metadata: Pick<Partial<WorkspaceConfig>, 'kind' | 'isProtected'> = {},
): WorkspaceConfig {
  // Read before anything is made, so a failure here leaves no half-made folder behind.
  const { workspaceDefaults } = loadConfigDefaults()
  const now = Date.now()
  // The id is new on every call, even when the folder was a workspace before. Its `ws_` prefix is
  // what `loadOwnConfig` uses to tell a workspace's file from a project's own `config.json`, so it
  // must stay. The given defaults come last and win over the app's, and `kind` and `isProtected`
  // appear only when they are given.
  const config: WorkspaceConfig = {
    id: `ws_${randomUUID().slice(0, 8)}`,
    name,
    slug: generateSlug(name),
    ...(metadata.kind && { kind: metadata.kind }),
    ...(metadata.isProtected !== undefined && { isProtected: metadata.isProtected }),
    defaults: {
      permissionMode: workspaceDefaults.permissionMode,
      cyclablePermissionModes: workspaceDefaults.cyclablePermissionModes,
      enabledSourceSlugs: [],
      ...defaults,
    },
    localMcpServers: workspaceDefaults.localMcpServers,
    createdAt: now,
    updatedAt: now,
  }
  // With `recursive`, folders that exist are no error, and the sessions in them remain.
  mkdirSync(getWorkspaceSourcesPath(rootPath), { recursive: true })
  mkdirSync(getWorkspaceSessionsPath(rootPath), { recursive: true })
  saveWorkspaceConfig(rootPath, config)
  // Checked for statuses and labels separately: a folder that has only one of the two files keeps
  // it and gets the other.
  if (isAbsent(join(rootPath, STATUS_CONFIG_FILE))) saveStatusConfig(rootPath, getDefaultStatusConfig())
  ensureDefaultIconFiles(rootPath)
  if (isAbsent(join(rootPath, LABEL_CONFIG_FILE))) saveLabelConfig(rootPath, getDefaultLabelConfig())
  // This is the object as built, with the working directory as the caller gave it and not in its
  // stored form.
  return config
}

export interface LoadedWorkspace {
  config: WorkspaceConfig
  sourceSlugs: string[]
  sessionCount: number
}

export function loadWorkspace(rootPath: string): LoadedWorkspace | null {
  const config = loadWorkspaceConfig(rootPath)
  // A null configuration is passed on by `&&`, and the folders are then not listed at all.
  return (
    config && {
      config,
      sourceSlugs: listSubdirNames(getWorkspaceSourcesPath(rootPath)),
      sessionCount: countSubdirs(getWorkspaceSessionsPath(rootPath)),
    }
  )
}

export type WorkspaceSummary = Pick<WorkspaceConfig, 'slug' | 'name' | 'createdAt' | 'updatedAt'> & {
  sourceCount: number
  sessionCount: number
}

/**
 * The counts are of subfolders found at the time of the call; nothing is cached.
 */
export function getWorkspaceSummary(rootPath: string): WorkspaceSummary | null {
  const workspace = loadWorkspace(rootPath)
  if (!workspace) return null
  const { slug, name, createdAt, updatedAt } = workspace.config
  const { sourceSlugs, sessionCount } = workspace
  return { slug, name, sourceCount: sourceSlugs.length, sessionCount, createdAt, updatedAt }
}

/** Changes the shown name; the folder keeps its own. */
export function renameWorkspaceFolder(rootPath: string, newName: string): boolean {
  // The slug and the id stay too, so what refers to the workspace by them still finds it after
  // `Sales Q3` gets another name.
  return updateWorkspaceConfig(rootPath, (config) => {
    config.name = newName.trim()
  })
}

export function getWorkspaceColorTheme(rootPath: string): string | undefined {
  // Undefined stands both for no theme and for a configuration that can't be read.
  return loadWorkspaceConfig(rootPath)?.defaults?.colorTheme
}

/** No theme: the workspace follows the app's. */
export function setWorkspaceColorTheme(rootPath: string, themeId?: string): void {
  // A missing id skips the check, since it means that the theme is to be removed.
  if (themeId && !COLOR_THEME_ID.test(themeId)) {
    console.warn(`[workspace-storage] Invalid theme ID rejected: ${themeId}`)
    return
  }
  updateWorkspaceDefaults(rootPath, (defaults) => {
    // Undefined is left out of the JSON, so the key disappears from the file.
    defaults.colorTheme = themeId || undefined
  })
}

/** Whether MCP servers may run as local programs; `LUMET_LOCAL_MCP_ENABLED` overrules the workspace. */
export function isLocalMcpEnabled(rootPath: string): boolean {
  const override = process.env.LUMET_LOCAL_MCP_ENABLED
  // Once the variable is set, the workspace isn't asked: `TRUE` gives true, and `1` gives false
  // like any other word.
  if (override !== undefined) return override.toLowerCase() === 'true'
  // A workspace that says nothing about local servers allows them.
  return loadWorkspaceConfig(rootPath)?.localMcpServers?.enabled ?? true
}
