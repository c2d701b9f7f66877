import type { OrvanMemoryPathTarget, OrvanMemorySettings } from '@lumet/shared/config/engine-memory-settings'
import { orvanSettingsViaAcp } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { HandlerFn, RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { requestClientOpenPath } from '../../transport/client-requests'
import { getOrvanWorkspaceAcpOptions } from '../engine-call-options'
import type { HandlerDeps } from '../handler-deps'

const { memory: CHANNELS } = RPC_CHANNELS

const PATH_BY_TARGET = {
  user: 'userMemoryFile',
  project: 'projectMemoryFile',
  auto: 'autoMemoryDir',
} as const satisfies Record<OrvanMemoryPathTarget, string>

/** What the agent keeps in mind from one session to the next. */
export function createEngineMemoryHandlers(server: RpcServer, deps: HandlerDeps) {
  const engineFor = (ctx: RequestContext, workspaceId?: string | null) =>
    orvanSettingsViaAcp(getOrvanWorkspaceAcpOptions(deps, ctx, workspaceId))

  return {
    [CHANNELS.GET_SETTINGS]: (ctx, workspaceId?: string | null) =>
      engineFor(ctx, workspaceId).getMemorySettings(),
    [CHANNELS.SET_SETTINGS]: (ctx, updates: Partial<OrvanMemorySettings>, workspaceId?: string | null) =>
      engineFor(ctx, workspaceId).setMemorySettings(updates),
    // The user's own file, whichever workspace is asked from.
    [CHANNELS.GET_SETTINGS_PATH]: (ctx) => engineFor(ctx, '').getSettingsPath(),
    [CHANNELS.GET_PATHS]: (ctx, workspaceId?: string | null) => engineFor(ctx, workspaceId).getMemoryPaths(),
    [CHANNELS.OPEN_PATH]: async (ctx, target: OrvanMemoryPathTarget, workspaceId?: string | null) => {
      if (!Object.hasOwn(PATH_BY_TARGET, target)) {
        throw new Error(`Invalid memory path target: ${String(target)}`)
      }
      const paths = await engineFor(ctx, workspaceId).getMemoryPaths()
      const { error } = await requestClientOpenPath(server, ctx.clientId, paths[PATH_BY_TARGET[target]])
      if (error) throw new Error(error)
    },
  } satisfies Record<string, HandlerFn>
}
