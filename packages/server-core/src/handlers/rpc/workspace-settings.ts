/*
 * Reads and changes the settings of a workspace, and the model of a session, on behalf of clients.
 * A change finds the workspace, checks key and value, calls the key's writer and then tells the
 * clients concerned. The table of writers is the one list of what can be changed: the key check,
 * its error text and the key type derive from it. Reading flattens the stored defaults and some
 * fields of the configuration into one object.
 */
import { getLlmConnection } from '@lumet/shared/config/connections/llm-connections'
import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import {
  loadWorkspaceConfig,
  renameWorkspaceFolder,
  updateWorkspaceConfig,
  updateWorkspaceDefaults,
} from '@lumet/shared/config/workspaces/workspace-folder'
import {
  getWorkspaceByNameOrId,
  getWorkspaceOrThrow,
} from '@lumet/shared/config/workspaces/workspace-registry'
import type {
  Workspace,
  WorkspaceConfig,
  WorkspaceDefaults,
} from '@lumet/shared/config/workspaces/workspace-types'
import { toStorableCycle } from '@lumet/shared/dadud/permission-mode'
import type { WorkspaceSettings } from '@lumet/shared/protocol/app-requests'
import { WORKSPACE_SETTINGS } from '@lumet/shared/protocol/contracts/workspace-settings'
import { WORKSPACES } from '@lumet/shared/protocol/contracts/workspaces'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { toPortablePath } from '@lumet/shared/utils/paths'
import { isValidWorkingDirectory } from '../../services/server-paths'
import { requestClientOpenFileDialog } from '../../transport/client-requests'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

/** False when the workspace's configuration can't be read. */
type Write = (rootPath: string, value: unknown) => boolean

/** Nothing clears the setting, and the app's holds again. */
const writeDefault =
  (key: keyof WorkspaceDefaults): Write =>
  (rootPath, value) =>
    updateWorkspaceDefaults(rootPath, (defaults: Partial<Record<keyof WorkspaceDefaults, unknown>>) => {
      if (value === null || value === undefined) delete defaults[key]
      else defaults[key] = value
    })

/** What can be changed, and how. */
const WRITES = {
  name: (rootPath, value) => renameWorkspaceFolder(rootPath, String(value)),
  pinned: (rootPath, value) =>
    updateWorkspaceConfig(rootPath, (config) => {
      config.pinned = Boolean(value)
    }),
  model: writeDefault('model'),
  enabledSourceSlugs: writeDefault('enabledSourceSlugs'),
  permissionMode: writeDefault('permissionMode'),
  cyclablePermissionModes: (rootPath, value) =>
    writeDefault('cyclablePermissionModes')(rootPath, toStorableCycle(value)),
  thinkingLevel: writeDefault('thinkingLevel'),
  // Two writes in a fixed order: the folder being left must be noted before the second write
  // replaces it, and the second runs only if the first could read the configuration. Leaving b
  // with [a] noted gives [a, b]; the Set keeps a folder that is left repeatedly from being listed
  // twice.
  workingDirectory: (rootPath, value) =>
    updateWorkspaceDefaults(rootPath, (defaults) => {
      const { workingDirectory, formerWorkingDirectories = [] } = defaults
      if (!workingDirectory) return
      const former = new Set([...formerWorkingDirectories, toPortablePath(workingDirectory)])
      defaults.formerWorkingDirectories = [...former]
    }) && writeDefault('workingDirectory')(rootPath, value),
  localMcpEnabled: (rootPath, value) =>
    updateWorkspaceConfig(rootPath, (config) => {
      // The spread keeps the section's other fields, and a configuration without the section gets
      // one.
      config.localMcpServers = { ...config.localMcpServers, enabled: Boolean(value) }
    }),
  defaultLlmConnection: writeDefault('defaultLlmConnection'),
} satisfies Record<string, Write>

/**
 * Names must match keys of WRITES. The other settings of a protected workspace can still be
 * changed.
 */
const FIXED_WHEN_PROTECTED = ['name', 'pinned', 'workingDirectory']

/** What a workspace has of its own, and what one of its sessions is told to use. */
export function registerWorkspaceSettingsHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager, platform } = deps
  const { logger } = platform
  registerHandlers(server, WORKSPACE_SETTINGS, {
    getWorkspaceSettings: (_ctx, workspaceId) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      if (workspace) return readSettings(workspace)
      logger.error(`Workspace not found: ${workspaceId}`)
      return null
    },
    updateWorkspaceSetting: (_ctx, workspaceId, key, given: unknown) => {
      const workspace = getWorkspaceOrThrow(workspaceId)
      // Trimmed ahead of the check, so the path that is checked is also the one that is stored.
      const value = key === 'workingDirectory' && typeof given === 'string' ? given.trim() : given
      // The key comes from a client, so its declared type proves nothing at run time.
      if (!isSettingKey(key)) {
        const valid = Object.keys(WRITES).join(', ')
        throw new Error(`Invalid workspace setting key: ${key}. Valid keys: ${valid}`)
      }
      checkValue(workspace, key, value ?? null)
      const isSaved = WRITES[key](workspace.rootPath, value)
      // Thrown before the pushes, so clients hear only of changes that were written.
      if (!isSaved) throw new Error(`Failed to load workspace config: ${workspaceId}`)
      logger.info(`Workspace setting updated: ${key} = ${JSON.stringify(value)}`)
      const { id } = workspace
      // Sends the workspace's own id, whatever text the client used to ask for it.
      server.push(WORKSPACE_SETTINGS.onWorkspaceSettingsChanged, { to: 'workspace', workspaceId: id }, id)
      // Programs that chats at rest have started would run on.
      if (key === 'localMcpEnabled') void sessionManager.reloadSourcesForWorkspace(workspace.rootPath)
      // Lists of workspaces show them.
      if (key === 'name' || key === 'pinned') server.push(WORKSPACES.onWorkspacesChanged, { to: 'all' })
    },

    // Null stands both for an unknown session and for one without a model.
    getSessionModel: async (_ctx, sessionId) => (await sessionManager.getSession(sessionId))?.model ?? null,
    setSessionModel: async (_ctx, sessionId, workspaceId, model, connection) => {
      await sessionManager.updateSessionModel(sessionId, workspaceId, model, connection ?? undefined)
      const suffix = connection ? ` (connection: ${connection})` : ''
      logger.info(`Session ${sessionId} model updated to: ${model}${suffix}`)
    },

    openFolderDialog: async ({ clientId }) => {
      const { canceled, filePaths } = await requestClientOpenFileDialog(server, clientId, {
        title: 'Select Working Directory',
        properties: ['openDirectory', 'createDirectory'],
      })
      // A cancelled dialog and an empty selection both answer null.
      return (!canceled && filePaths[0]) || null
    },
  })
}

/**
 * A configuration that can't be loaded counts as empty: pinned is then false, localMcpEnabled
 * true, the sources are an empty list, and kind and isProtected come from the workspace passed in.
 * The defaults are spread first so that the named fields win over them. The colorTheme is taken
 * out and doesn't reach the client.
 */
function readSettings({ rootPath, kind, isProtected }: Workspace): WorkspaceSettings {
  const config: Partial<WorkspaceConfig> = loadWorkspaceConfig(rootPath) ?? {}
  const { colorTheme: _theme, ...defaults }: Partial<WorkspaceDefaults> = config.defaults ?? {}
  return {
    ...defaults,
    name: config.name,
    kind: config.kind ?? kind,
    isProtected: config.isProtected ?? isProtected,
    pinned: config.pinned ?? false,
    localMcpEnabled: config.localMcpServers?.enabled ?? true,
    enabledSourceSlugs: defaults.enabledSourceSlugs ?? [],
    rootPath,
  }
}

function isSettingKey(key: string): key is keyof typeof WRITES {
  // Own keys only: with the in operator, "toString" would pass as a setting, since plain objects
  // inherit it.
  return Object.hasOwn(WRITES, key)
}

/**
 * Throws on a value that must not be stored and otherwise returns nothing. Protection is checked
 * ahead of the null case, so clearing the working directory of a protected workspace is refused,
 * too.
 */
function checkValue(workspace: Workspace, key: keyof typeof WRITES, value: unknown): void {
  if (isProtectedWorkspace(readSettings(workspace)) && FIXED_WHEN_PROTECTED.includes(key)) {
    throw new Error(
      'This conversation workspace is managed by Orvan and cannot be renamed, pinned, or moved.',
    )
  }
  // Nothing clears the setting.
  if (value === null) return
  // Gives other types a text to look up and to name in the error: 5 becomes "5".
  const text = typeof value === 'string' ? value : JSON.stringify(value)
  if (key === 'defaultLlmConnection' && !getLlmConnection(text)) {
    throw new Error(`LLM connection "${text}" not found`)
  }
  if (key === 'workingDirectory') {
    const check = isValidWorkingDirectory(text)
    if (!check.valid) throw new Error(check.reason)
  }
}
