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

/** For what concerns the engine's sessions outside a live one: to list, read, rename and delete them. */
function getExternalSessionDadud(
  { engineMirror, log }: SessionContext,
  workspace: Workspace,
  backend: BackendContext,
): Agent {
  const key = JSON.stringify([workspace.id, backend.connection.slug, backend.resolvedModel])
  let agent = engineMirror.agents.get(key)
  if (!agent) {
    agent = createExternalSessionListDadud(workspace, backend)
    agent.onDebug = (text) => log.debug(text)
    engineMirror.agents.set(key, agent)
  }
  return agent
}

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
  return (key && agents.get(key)) || getExternalSessionDadud(context, workspace, backend)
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

function createExternalSessionListDadud(workspace: Workspace, context: BackendContext): Agent {
  return createBackendFromResolvedContext({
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
}

/** Nothing when no engine keeps the session. */
export async function withExternalSessionDadud<T>(
  context: SessionContext,
  managed: ManagedSession,
  work: (agent: Agent, engineSessionId: string) => Promise<T> | undefined,
  getAgent = getExternalSessionDadud,
): Promise<T | undefined> {
  const { workspace, llmConnection, model, sdkSessionId } = managed
  if (!sdkSessionId) return undefined
  const backend = resolveBackendContext({
    sessionConnectionSlug: llmConnection,
    workspaceDefaultConnectionSlug: loadWorkspaceConfig(workspace.rootPath)?.defaults.defaultLlmConnection,
    managedModel: model,
  })
  if (!backend.capabilities.listsSessions) return undefined
  return work(getAgent(context, workspace, backend), sdkSessionId)
}

/** The folder under which the engine keeps the session. */
export function getEngineFolder({ sdkCwd, workingDirectory, workspace }: ManagedSession): string {
  return sdkCwd ?? workingDirectory ?? workspace.rootPath
}
