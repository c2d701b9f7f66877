/*
 * Keeps the models and default model that are known at runtime for a connection, and tells clients
 * when they change. Reports from the engine and choices made in sessions are checked against the
 * user's own model ids, then stored through one shared function. Agents at work get a changed list
 * handed to them directly.
 */
import { getLlmConnection } from '@lumet/shared/config/connections/llm-connections'
import { isUserModel, readUserModelIds } from '@lumet/shared/dadud/backend/settings/engine-model-list'
import type { EngineModel } from '@lumet/shared/dadud/core/agent-types'
import type { ConnectionModelState } from '../host-seams'
import type { SessionContext } from '../session-context'
import { pushLlmConnectionsChanged } from '../workspace-pushes'

export async function refreshOrvanConnectionDefault(
  context: SessionContext,
  slug: string,
  reason: string,
): Promise<void> {
  // A failed refresh is logged and not thrown, so callers needn't catch it; clients are then not
  // notified.
  try {
    await context.connectionModels?.refreshNow(slug)
    pushLlmConnectionsChanged(context)
  } catch (error) {
    const { message } = error as Error
    context.log.warn(`Failed to refresh Orvan ACP model default after ${reason}: ${message}`)
  }
}

/** After a change of the connection's providers: the agents that are at work learn of the new models. */
export function reinitializeAuth(context: SessionContext, slug: string): void {
  // Without a known state the agents are handed an empty list.
  const models = context.connectionModels?.getRuntimeModelState(slug)?.models ?? []
  for (const { dadud, llmConnection } of context.sessions.values()) {
    if (llmConnection === slug) dadud?.learnModels?.(models)
  }
}

/** The engine reported its models. Only those that the user has set up count. */
export function updateOrvanConnectionModels(
  context: SessionContext,
  slug: string,
  models: EngineModel[],
  currentModelId?: string,
): void {
  const userIds = readUserModelIds()
  const wanted = models.filter(({ id }) => isUserModel(id, userIds))
  // A report with none of the user's models leaves the last state standing instead of emptying it.
  if (wanted.length === 0) return
  // If the engine reports a, b and x with x as current, and the user set up a and b, then a and b
  // are stored and the previous default stays.
  const isOwnDefault = currentModelId !== undefined && isUserModel(currentModelId, userIds)
  setRuntimeState(context, slug, (state) => ({
    models: wanted,
    serverDefault: isOwnDefault ? currentModelId : state?.serverDefault,
  }))
}

/** A session chose the model, which the engine keeps as its default. */
export function updateOrvanConnectionDefault(context: SessionContext, slug: string, model: string): void {
  if (!isUserModel(model, readUserModelIds())) return
  setRuntimeState(context, slug, (state) => ({ models: state?.models ?? [], serverDefault: model }))
}

function setRuntimeState(
  context: SessionContext,
  slug: string,
  next: (state: ConnectionModelState | undefined) => ConnectionModelState,
): void {
  const { connectionModels } = context
  if (!connectionModels || !getLlmConnection(slug)) return
  const isChanged = connectionModels.setRuntimeModelState(
    slug,
    next(connectionModels.getRuntimeModelState(slug)),
  )
  // A report that changes nothing causes no push.
  if (isChanged) pushLlmConnectionsChanged(context)
}
