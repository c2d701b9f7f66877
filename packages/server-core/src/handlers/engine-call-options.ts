import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import {
  orvanSettingsViaAcp,
  type OrvanAcpCallOptions,
} from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import type { PlatformServices } from '../runtime/platform-services'
import { getCallerWorkspaceId } from './caller-workspace'
import type { HandlerDeps } from './handler-deps'

/** For calls of the engine on behalf of a workspace: the named one, else the caller's, else none. */
export function getOrvanWorkspaceAcpOptions(
  deps: HandlerDeps,
  ctx: RequestContext,
  workspaceId?: string | null,
): OrvanAcpCallOptions {
  return getEngineCallOptions(deps.platform, workspaceId ?? getCallerWorkspaceId(ctx, deps))
}

function getEngineCallOptions(platform: PlatformServices, workspaceId?: string | null): OrvanAcpCallOptions {
  const { appRootPath, resourcesPath, isPackaged } = platform
  const hostRuntime = { appRootPath, resourcesPath, isPackaged }
  const workspace = workspaceId ? getWorkspaceByNameOrId(workspaceId) : undefined
  if (!workspace) return { hostRuntime }
  const { rootPath } = workspace
  const cwd = loadWorkspaceConfig(rootPath)?.defaults?.workingDirectory || rootPath
  // As its chats have it, with which this one engine is shared.
  const envOverrides = { LUMET_WORKSPACE_PATH: rootPath }
  return { hostRuntime, cwd, processCwd: rootPath, projectRoot: cwd, envOverrides }
}

/** A window's page asks the workspace's engine first of all: this starts it while the window still opens. */
export function startEngineAhead(platform: PlatformServices, workspaceId: string): void {
  orvanSettingsViaAcp(getEngineCallOptions(platform, workspaceId))
    .getCoreSettings()
    .catch(() => {
      // Whoever needs the engine will hear why it doesn't start.
    })
}
