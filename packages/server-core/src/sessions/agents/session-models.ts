import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { resolveBackendContext, resolveSessionConnection } from '@lumet/shared/dadud/backend/backend-factory'
import { withoutContextWindow } from '@lumet/shared/sessions/token-usage'
import { changeFields, saveAndTell } from '../edits/session-metadata'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { refreshOrvanConnectionDefault, updateOrvanConnectionDefault } from './connection-models'
import { withDraftAgent } from './draft-agents'

/** Names the session that the screen for new sessions is about to make. */
const NEW_SESSION_DRAFT_ID = '__new_session_draft__'

/** Null goes back to the default. A session that has begun keeps its connection. */
export async function updateSessionModel(
  context: SessionContext,
  sessionId: string,
  workspaceId: string,
  model: string | null,
  connectionSlug?: string,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (managed) return setModel(context, managed, model, connectionSlug)
  if (sessionId === NEW_SESSION_DRAFT_ID && model) {
    return persistDraftModelSelection(context, workspaceId, model, connectionSlug)
  }
  context.log.warn(`[updateSessionModel] session ${sessionId} not found`)
}

async function setModel(
  context: SessionContext,
  managed: ManagedSession,
  model: string | null,
  connectionSlug?: string,
): Promise<void> {
  const defaults = loadWorkspaceConfig(managed.workspace.rootPath)?.defaults
  const llmConnection = connectionSlug && !managed.connectionLocked ? connectionSlug : managed.llmConnection
  const connection = resolveSessionConnection(llmConnection, defaults?.defaultLlmConnection)
  const chosen = model === null ? undefined : model || connection.defaultModel
  const undo = changeFields(managed, {
    llmConnection,
    model: chosen,
    tokenUsage: withoutContextWindow(managed.tokenUsage),
    ...(managed.sdkSessionId ? { nextModel: chosen } : { firstModel: chosen }),
  })
  await saveAndTell(context, managed, undo, { type: 'session_model_changed', model: chosen ?? null })
  if (chosen) updateOrvanConnectionDefault(context, connection.slug, chosen)
  context.log.info(`Session ${managed.id} model updated to: ${managed.model ?? '(global config)'}`)

  const getModel = () => managed.model ?? (defaults?.model || connection.defaultModel)
  if (!getModel() || (!managed.dadud && !managed.sdkSessionId)) return
  void tellEngine(context, managed, getModel)
    .then(() => refreshOrvanConnectionDefault(context, connection.slug, 'session model update'))
    .catch((error: Error) =>
      context.log.warn(`Orvan model follow-up refresh failed for session ${managed.id}: ${error.message}`),
    )
}

/** The engine alone keeps the choice. A chat that was not used since the start is opened there for it. */
async function tellEngine(
  context: SessionContext,
  managed: ManagedSession,
  getModel: () => string | undefined,
): Promise<void> {
  const isOpen = managed.dadud !== null
  const agent = await context.operations.getOrCreateDadud(managed)
  if (!isOpen) await agent.refreshAvailableCommands?.()
  // Another may have been chosen while it was opened.
  const model = getModel()
  if (model) await agent.setModel(model)
  // The engine may offer other commands with another model.
  if (isOpen) await agent.refreshAvailableCommands?.()
}

/** The engine keeps the model that was chosen last as its default, so that the new session starts with it. */
async function persistDraftModelSelection(
  context: SessionContext,
  workspaceId: string,
  model: string,
  connectionSlug?: string,
): Promise<void> {
  const workspace = getWorkspaceByNameOrId(workspaceId)
  if (!workspace) {
    return context.log.warn(`[persistDraftModelSelection] workspace ${workspaceId} not found`)
  }
  const defaults = loadWorkspaceConfig(workspace.rootPath)?.defaults
  const backend = resolveBackendContext({
    sessionConnectionSlug: connectionSlug,
    workspaceDefaultConnectionSlug: defaults?.defaultLlmConnection,
    managedModel: model,
  })
  const workingDirectory = defaults?.workingDirectory
  const options = {
    workspace,
    backend,
    workingDirectory,
    model: backend.resolvedModel,
    purpose: 'draft model',
  }
  try {
    await withDraftAgent(context, options, async (agent) => {
      await agent.refreshAvailableCommands?.()
      // Its engine session is open now, so that the choice becomes the engine's default.
      await agent.setModel(model)
      await refreshOrvanConnectionDefault(context, backend.connection.slug, 'draft model selection')
    })
  } catch (error) {
    context.log.warn(`Draft model persistence failed: ${(error as Error).message}`)
  }
}
