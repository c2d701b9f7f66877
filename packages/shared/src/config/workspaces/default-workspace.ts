import { join } from 'node:path'
import { expandPath } from '../../utils/paths'
import { isAbsent } from '../../utils/regular-files'
import {
  createEmptyConfig,
  getConfigPath,
  loadChangeableConfig,
  lockConfig,
  saveConfig,
} from '../global-config'
import { DEFAULT_CONVERSATION_WORKSPACE_KIND, isProtectedWorkspace } from './protected-workspace'
import { createWorkspaceAtPath, loadWorkspaceConfig, saveWorkspaceConfig } from './workspace-folder'
import { extractWorkspaceSlugFromPath, generateSlug, getDefaultWorkspacesDir } from './workspace-paths'
import { generateWorkspaceId, toReadForm } from './workspace-registry'
import type { Workspace } from './workspace-types'

const DEFAULT_CONVERSATION_WORKSPACE_NAME = 'Tavrel-Data-Dadud'

export function getDefaultConversationWorkspacePath(): string {
  const folder = process.env.ORVAN_DEFAULT_WORKSPACE_DIR
  if (folder) return expandPath(folder)
  return join(getDefaultWorkspacesDir(), generateSlug(DEFAULT_CONVERSATION_WORKSPACE_NAME))
}

/**
 * The protected workspace in which a user can talk without setting up anything; made when it is missing. Null when the
 * configuration can't be read: it must not be replaced by an empty one.
 */
export function ensureDefaultConversationWorkspace(): Workspace | null {
  return lockConfig(() => {
    const config = isAbsent(getConfigPath()) ? createEmptyConfig() : loadChangeableConfig()
    if (!config) return null
    let entry = config.workspaces.find(isProtectedWorkspace)
    if (entry) {
      // The first workspace counts as active when none is stored, so there is nothing to repair here.
      return toReadForm(entry)
    }
    const rootPath = getDefaultConversationWorkspacePath()
    const createdAt = prepareFolder(rootPath)
    entry = {
      id: generateWorkspaceId(),
      name: DEFAULT_CONVERSATION_WORKSPACE_NAME,
      slug: extractWorkspaceSlugFromPath(rootPath, DEFAULT_CONVERSATION_WORKSPACE_NAME.toLowerCase()),
      rootPath,
      createdAt,
      kind: DEFAULT_CONVERSATION_WORKSPACE_KIND,
      isProtected: true,
    }
    config.workspaces.push(entry)
    config.activeWorkspaceId = entry.id
    saveConfig(config)
    return toReadForm(entry)
  })
}

/** Gives the time when the workspace in the folder was created. */
function prepareFolder(rootPath: string): number {
  const metadata = { kind: DEFAULT_CONVERSATION_WORKSPACE_KIND, isProtected: true }
  const name = DEFAULT_CONVERSATION_WORKSPACE_NAME
  const config = loadWorkspaceConfig(rootPath)
  if (!config) {
    return createWorkspaceAtPath(rootPath, name, { workingDirectory: rootPath }, metadata).createdAt
  }
  saveWorkspaceConfig(rootPath, {
    ...config,
    ...metadata,
    name: config.name || name,
    slug: config.slug || generateSlug(name),
    defaults: { ...config.defaults, workingDirectory: config.defaults?.workingDirectory || rootPath },
  })
  return config.createdAt ?? Date.now()
}
