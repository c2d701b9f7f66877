import { getDefaultThinkingLevel } from '@lumet/shared/config/connections/llm-connections'
import { getMiniModel } from '@lumet/shared/config/connections/model-registry'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import type { WorkspaceDefaults } from '@lumet/shared/config/workspaces/workspace-types'
import { resolveSessionConnection } from '@lumet/shared/dadud/backend/backend-factory'
import { normalizeThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { createSession as createStoredSession } from '@lumet/shared/sessions/session-store'
import { validateSessionStatus } from '@lumet/shared/statuses/status-file'
import { refreshTavrelGuideContext } from '../warehouse/guide-files'
import { getBoundDataSource } from '../warehouse/workspace-bindings'
import { createManagedSession, getAutomationMetadata, type ManagedSession } from './managed-session'
import { checkMode, initPermissionMode } from './requests/permission-mode'
import type { SessionContext } from './session-context'
import { saveSession } from './session-persistence'
import { managedToSession } from './session-projection'
import { removeSession } from './session-removal'
import { copyBranchHistory, findBranchPoint } from './sharing/session-branches'

/**
 * Tells no client: whoever creates a session for somebody else does that. `onId` hears the session's id before anything
 * of it is stored.
 */
export async function createSession(
  context: SessionContext,
  workspaceNameOrId: string,
  options: CreateSessionOptions = {},
  onId?: (id: string) => void,
): Promise<Session> {
  const workspace = getWorkspaceByNameOrId(workspaceNameOrId)
  if (!workspace) throw new Error(`Workspace ${workspaceNameOrId} not found`)
  const { rootPath } = workspace
  const branchPoint = await findBranchPoint(context, workspace, options)
  if (options.ownPermissionMode) checkMode(options.ownPermissionMode)
  if (options.permissionMode) await context.operations.setGlobalPermissionMode(options.permissionMode)

  const defaults: Partial<WorkspaceDefaults> = loadWorkspaceConfig(rootPath)?.defaults ?? {}
  const { name, slugHint, hidden, labels, isFlagged } = options
  // It may come from another workspace, and a status that is gone stands in none of the lists by status.
  const sessionStatus = options.sessionStatus && validateSessionStatus(rootPath, options.sessionStatus)
  const { llmConnection, systemPromptPreset, extraSystemPrompt } = options
  const { warehouse } = branchPoint ?? {}
  const workingDirectory = chooseWorkingDirectory(options.workingDirectory, defaults)
  const model = chooseModel({ ...options, model: options.model || branchPoint?.model }, defaults)
  const fields = { name, slugHint, workingDirectory, hidden, sessionStatus, labels, isFlagged }
  const stored = await createStoredSession(rootPath, fields, onId)
  const managed = createManagedSession(stored, workspace, {
    workingDirectory,
    formerFolders: branchPoint?.formerFolders,
    llmConnection,
    systemPromptPreset,
    extraSystemPrompt,
    instructionsId: extraSystemPrompt && context.instructions.keep(extraSystemPrompt),
    database: options.database ?? warehouse?.database,
    formerDataSources: warehouse?.formerDataSources,
    dataSourceId: options.dataSourceId ?? warehouse?.dataSourceId ?? getBoundDataSource(workspace.id),
    enabledSourceSlugs: options.enabledSourceSlugs ?? defaults.enabledSourceSlugs,
    model,
    firstModel: model,
    thinkingLevel:
      normalizeThinkingLevel(options.thinkingLevel) ??
      normalizeThinkingLevel(defaults.thinkingLevel) ??
      getDefaultThinkingLevel(),
    ownPermissionMode: options.ownPermissionMode,
    messagesLoaded: true,
  })
  try {
    if (branchPoint) await copyBranchHistory(managed, branchPoint)
    await saveSession(context, managed, () => {})
  } catch (error) {
    await removeSession(context, managed).catch((failure: unknown) =>
      context.log.warn(`Failed to remove the half-made session ${managed.id}:`, failure),
    )
    throw error
  }
  registerSession(context, managed)
  if (options.firstMessageId) context.sessions.addFormerId(options.firstMessageId, managed.id)
  if (managed.dataSourceId) refreshTavrelGuideContext(workspace.id)
  // Whoever made it shows it as it stands here, and hears only of later changes.
  const { messages } = managed
  return managedToSession(managed, { messages, model: managed.model, llmConnection: managed.llmConnection })
}

/** From now on clients can reach it. */
export function registerSession(context: SessionContext, managed: ManagedSession): void {
  const { id, workspace } = managed
  initPermissionMode(context, managed)
  context.sessions.set(id, managed)
  context.automationSystems
    .get(workspace.rootPath)
    ?.setInitialSessionMetadata(id, getAutomationMetadata(managed))
}

function chooseWorkingDirectory(
  wanted: string | undefined,
  defaults: Partial<WorkspaceDefaults>,
): string | undefined {
  if (wanted === 'none') return undefined
  return !wanted || wanted === 'user_default' ? defaults.workingDirectory : wanted
}

/** "fast" and "default" stand for models of the session's connection. */
function chooseModel(
  { model = '', llmConnection }: CreateSessionOptions,
  defaults: Partial<WorkspaceDefaults>,
): string | undefined {
  const wanted = model || defaults.model
  const connection = resolveSessionConnection(llmConnection, defaults.defaultLlmConnection)
  if (wanted === 'fast') return getMiniModel(connection) ?? connection.defaultModel
  return wanted === 'default' || !wanted ? connection.defaultModel : wanted
}
