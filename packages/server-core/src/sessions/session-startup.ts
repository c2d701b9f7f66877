import { existsSync, readdirSync, realpathSync } from 'node:fs'
import { basename, join } from 'node:path'
import { isRecord } from '@lumet/core/is-record'
import { migrateLegacyLlmConnectionsConfig } from '@lumet/shared/config/connections/connection-clean-up'
import { loadStoredConfig } from '@lumet/shared/config/global-config'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { mapOrvanModeToPermissionMode } from '@lumet/shared/dadud/backend/settings/engine-modes'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { getSessionsPath } from '@lumet/shared/sessions/session-folders'
import { listSessions } from '@lumet/shared/sessions/session-store'
import type { SessionMetadata } from '@lumet/shared/sessions/session-types'
import { getEngineHome } from '@lumet/shared/utils/engine-home'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { setupConfigWatcher } from './config-reactions'
import { createManagedSession, getAutomationMetadata, type ManagedSession } from './managed-session'
import { initPermissionMode } from './requests/permission-mode'
import type { SessionContext } from './session-context'
import { copyPersistedFields } from './session-persistence'

/** Called once, by the host. Requests that come earlier wait in `waitForInit`. */
export function initialize(context: SessionContext): Promise<void> {
  try {
    migrateLegacyLlmConnectionsConfig()
    context.globalPermissionMode = readStoredPermissionMode() ?? context.globalPermissionMode
    loadNewWorkspaces(context)
    context.initGate.markReady()
    context.operations.refreshBadge()
  } catch (error) {
    context.initGate.markFailed(error)
  }
  return context.initGate.wait()
}

/** The engine's settings keep the app's mode. */
function readStoredPermissionMode(): PermissionMode | undefined {
  try {
    const settings = readJsonFileSync(join(getEngineHome(), 'settings.json'))
    const tools = isRecord(settings) && settings.tools
    return isRecord(tools) ? mapOrvanModeToPermissionMode(tools.approvalMode) : undefined
  } catch {
    return undefined
  }
}

export function waitForInit({ initGate }: SessionContext): Promise<void> {
  return initGate.wait()
}

/** Loads the stored sessions of each workspace that was registered since the last call. */
export function loadNewWorkspaces(context: SessionContext): void {
  const { loadedWorkspaces, configWatchers, log } = context
  const isNew = ({ id }: Workspace): boolean => !loadedWorkspaces.has(id)
  // Lists ask each time, and the registry's full answer takes longer than its file.
  if (!loadStoredConfig()?.workspaces.some(isNew)) return
  let total = 0
  for (const workspace of getWorkspaces().filter(isNew)) {
    loadedWorkspaces.add(workspace.id)
    // One that was registered before is watched under its old id.
    void configWatchers.get(workspace.rootPath)?.stop()
    configWatchers.delete(workspace.rootPath)
    setupConfigWatcher(context, workspace.rootPath, workspace.id)
    total += loadSessionsOf(context, workspace)
  }
  log.info(`Loaded ${total} sessions from disk (metadata only)`)
}

/** One workspace that can't be read costs only its own sessions. */
function loadSessionsOf(context: SessionContext, workspace: Workspace): number {
  try {
    const defaultFolder = loadWorkspaceConfig(workspace.rootPath)?.defaults.workingDirectory
    const listed = listSessions(workspace.rootPath)
    for (const metadata of listed) addListedSession(context, workspace, metadata, defaultFolder)
    for (const ids of listFormerIds(workspace.rootPath)) context.sessions.addFormerId(...ids)
    return listed.length
  } catch (error) {
    context.log.error(`Failed to load the sessions of workspace ${workspace.id}:`, error)
    return 0
  }
}

/** A session that took another id has left a link in the place of its old folder. Others may know it by the old id. */
function listFormerIds(workspaceRoot: string): [formerId: string, id: string][] {
  const folder = getSessionsPath(workspaceRoot)
  if (!existsSync(folder)) return []
  const links = readdirSync(folder, { withFileTypes: true }).filter(
    (entry) => entry.isSymbolicLink() && existsSync(join(folder, entry.name)),
  )
  return links.map(({ name }) => [name, basename(realpathSync(join(folder, name)))])
}

export function addListedSession(
  context: SessionContext,
  workspace: Workspace,
  metadata: SessionMetadata,
  defaultFolder?: string,
): ManagedSession | undefined {
  const { sessions, log } = context
  const { id } = metadata
  const other = sessions.get(id)
  if (other?.workspace.rootPath === workspace.rootPath) {
    // The folder was a workspace before, and this session may be at work.
    other.workspace = workspace
    return other
  }
  if (other) {
    log.warn(
      `Session ${id} of ${workspace.name} is hidden by the one of the same id in ${other.workspace.name}`,
    )
    return undefined
  }
  const managed = createManagedSession(metadata, workspace, {
    workingDirectory: metadata.workingDirectory ?? defaultFolder,
  })
  managed.writtenFields = copyPersistedFields(managed)
  initPermissionMode(context, managed)
  sessions.set(id, managed)
  const automations = context.automationSystems.get(workspace.rootPath)
  automations?.setInitialSessionMetadata(id, getAutomationMetadata(managed))
  return managed
}
