import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import {
  createBackendFromResolvedContext,
  resolveBackendContext,
  type BackendContext,
} from '@lumet/shared/dadud/backend/backend-factory'
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import { existsSync } from 'node:fs'
import { buildBackendHostRuntimeContext } from '../host-hooks'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

const keyOf = (workspace: Workspace, { connection, resolvedModel }: BackendContext): string =>
  JSON.stringify([workspace.id, connection.slug, resolvedModel])

/**
 * The engine keeps the sessions of all folders in one place, so any of its processes can list and read them. One for
 * each workspace that somebody looks at would take much memory.
 */
export function getListingAgent(
  context: SessionContext,
  workspace: Workspace,
  backend: BackendContext,
): Agent {
  const { engineMirror, knownWorkspaces } = context
  const { agents } = engineMirror
  const [key] = [...agents.keys()].filter((key) => {
    const [workspaceId, connection] = JSON.parse(key) as string[]
    // No engine starts in a folder that is away, as on a drive that isn't connected.
    const folder = knownWorkspaces.get(workspaceId!)?.rootPath
    return connection === backend.connection.slug && folder !== undefined && existsSync(folder)
  })
  const ownKey = keyOf(workspace, backend)
  const agent = agents.get(key ?? ownKey) ?? createExternalSessionListDadud(context, workspace, backend)
  if (!key) agents.set(ownKey, agent)
  return agent
}

/** For a workspace that was removed. */
export function closeExternalSessionDaduds({ engineMirror }: SessionContext, workspaceId: string): void {
  for (const [key, agent] of engineMirror.agents) {
    const [id] = JSON.parse(key) as string[]
    if (id !== workspaceId) continue
    engineMirror.agents.delete(key)
    agent.dispose()
  }
}

/** For what concerns the engine's sessions outside a live one: to list, read, rename and delete them. */
function createExternalSessionListDadud(
  { log }: SessionContext,
  workspace: Workspace,
  context: BackendContext,
): Agent {
  const agent: Agent = createBackendFromResolvedContext({
    context,
    hostRuntime: buildBackendHostRuntimeContext(),
    coreConfig: {
      workspace,
      miniModel: context.connection.defaultModel,
      isHeadless: true,
      skipConfigWatcher: true,
      // As the sessions' own agents have it, so that they share one engine process.
      envOverrides: { LUMET_WORKSPACE_PATH: workspace.rootPath },
    },
  })
  agent.onDebug = (text) => log.debug(text)
  return agent
}

/** Nothing when no engine keeps the session. */
export async function withExternalSessionDadud<T>(
  context: SessionContext,
  managed: ManagedSession,
  work: (agent: Agent, engineSessionId: string) => Promise<T> | undefined,
  getAgent?: typeof getListingAgent,
): Promise<T | undefined> {
  const { workspace, llmConnection, model, sdkSessionId } = managed
  if (!sdkSessionId) return undefined
  const backend = resolveBackendContext({
    sessionConnectionSlug: llmConnection,
    workspaceDefaultConnectionSlug: loadWorkspaceConfig(workspace.rootPath)?.defaults.defaultLlmConnection,
    managedModel: model,
  })
  if (!backend.capabilities.listsSessions) return undefined
  const kept =
    getAgent?.(context, workspace, backend) ?? context.engineMirror.agents.get(keyOf(workspace, backend))
  if (kept) return work(kept, sdkSessionId)
  // For this once, so that the workspace's engine may end when it is at rest.
  const agent = createExternalSessionListDadud(context, workspace, backend)
  try {
    return await work(agent, sdkSessionId)
  } finally {
    agent.dispose()
  }
}

/** The folder under which the engine keeps the session. */
export function getEngineFolder({ sdkCwd, workingDirectory, workspace }: ManagedSession): string {
  return sdkCwd ?? workingDirectory ?? workspace.rootPath
}
