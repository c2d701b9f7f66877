import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import type { OrvanAcpCallOptions } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import { getCallerWorkspaceId } from './caller-workspace'
import type { HandlerDeps } from './handler-deps'

/** For calls of the engine on behalf of a workspace: the named one, else the caller's, else none. */
export function getOrvanWorkspaceAcpOptions(
  deps: HandlerDeps,
  ctx: RequestContext,
  workspaceId?: string | null,
): OrvanAcpCallOptions {
  const { appRootPath, resourcesPath, isPackaged } = deps.platform
  const hostRuntime = { appRootPath, resourcesPath, isPackaged }
  const id = workspaceId ?? getCallerWorkspaceId(ctx, deps)
  const workspace = id ? getWorkspaceByNameOrId(id) : undefined
  if (!workspace) return { hostRuntime }
  const { rootPath } = workspace
  const cwd = loadWorkspaceConfig(rootPath)?.defaults?.workingDirectory || rootPath
  return { hostRuntime, cwd, processCwd: rootPath, projectRoot: cwd }
}
