/*
 * Lends out a short-lived agent for work outside any session. `withDraftAgent` creates it under an
 * id of its own, sets it up, runs the caller's work and then cleans up, whether that work
 * succeeded or failed. Cleaning up covers the engine session, the agent and the permission state
 * kept under the draft's id.
 */
import { getMiniModel } from '@lumet/shared/config/connections/model-registry'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import {
  createBackendFromResolvedContext,
  type BackendContext,
} from '@lumet/shared/dadud/backend/backend-factory'
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { cleanupModeState } from '@lumet/shared/dadud/permission-mode-state'
import type { ThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import { randomUUID } from 'node:crypto'
import { buildBackendHostRuntimeContext } from '../host-hooks'
import type { SessionContext } from '../session-context'
import { updateOrvanConnectionModels } from './connection-models'

/**
 * `model` and `permissionMode` go into the config and, if given, are also set on the agent before
 * it is initialised; `thinkingLevel` goes into the config only.
 */
export interface DraftAgentOptions {
  workspace: Workspace
  backend: BackendContext
  /** In front of the agent's lines in the log. */
  purpose: string
  workingDirectory?: string
  model?: string
  permissionMode?: PermissionMode
  thinkingLevel?: ThinkingLevel
}

/**
 * Works with an agent that belongs to no session, as where none exists yet, and leaves nothing of it behind: neither
 * the agent nor the engine session that it opened.
 */
export async function withDraftAgent<Result>(
  context: SessionContext,
  options: DraftAgentOptions,
  work: (agent: Agent) => Promise<Result>,
): Promise<Result> {
  const { workspace, workingDirectory, model, permissionMode } = options
  const id = `draft-${randomUUID()}`
  // Outside the `try`: if this throws, there is no agent yet to clean up.
  const agent = createDraftDadud(context, options, id)
  try {
    if (model) await agent.setModel(model)
    if (permissionMode) agent.setPermissionMode(permissionMode)
    await agent.postInit()
    // The `await` matters: without it, `finally` would destroy the agent while the work is still
    // using it.
    return await work(agent)
  } finally {
    await cleanupDraftDadud(context, agent, workingDirectory ?? workspace.rootPath)
    cleanupModeState(id)
  }
}

function createDraftDadud(context: SessionContext, options: DraftAgentOptions, id: string): Agent {
  const { workspace, backend, purpose, workingDirectory, model, permissionMode, thinkingLevel } = options
  const now = Date.now()
  const agent: Agent = createBackendFromResolvedContext({
    context: backend,
    coreConfig: {
      workspace,
      miniModel: getMiniModel(backend.connection) ?? backend.connection.defaultModel,
      thinkingLevel,
      session: {
        id,
        workspaceRootPath: workspace.rootPath,
        createdAt: now,
        lastUsedAt: now,
        workingDirectory,
        model,
        llmConnection: backend.connection.slug,
        permissionMode,
      },
      envOverrides: { LUMET_WORKSPACE_PATH: workspace.rootPath },
      isHeadless: false,
      skipConfigWatcher: true,
      // Models that the backend reports are stored for the connection, so they outlast the draft.
      onAvailableModelsUpdate: (models, currentModelId) =>
        updateOrvanConnectionModels(context, backend.connection.slug, models, currentModelId),
    },
    hostRuntime: buildBackendHostRuntimeContext(),
  })
  agent.onDebug = (text) => context.log.info(`[${purpose}] ${text}`)
  agent.onBackendAuthRequired = (reason) => context.log.warn(`Draft agent auth required: ${reason}`)
  return agent
}

async function cleanupDraftDadud({ log }: SessionContext, agent: Agent, cwd: string): Promise<void> {
  // Read before the agent is destroyed. Without an id there is no engine session to delete.
  const id = agent.getSessionId()
  try {
    if (id) await agent.deleteBackendSession?.(id, { cwd })
  } catch (error) {
    // Only logged, so that the agent is still destroyed and the result or error of the work
    // reaches the caller.
    log.warn(`Draft agent cleanup failed for ${id}: ${(error as Error).message}`)
  }
  agent.destroy()
}
