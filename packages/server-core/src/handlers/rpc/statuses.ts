import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { listStatuses } from '@lumet/shared/statuses/status-file'
import { reorderStatuses } from '@lumet/shared/statuses/status-operations'
import { registerHandlers } from '../register-handlers'

const { statuses: CHANNELS } = RPC_CHANNELS

export const HANDLED_CHANNELS = [CHANNELS.LIST, CHANNELS.REORDER] as const

export function registerStatusesHandlers(server: RpcServer): void {
  registerHandlers(server, HANDLED_CHANNELS, {
    [CHANNELS.LIST]: (_ctx, workspaceId: string) => listStatuses(getWorkspaceOrThrow(workspaceId).rootPath),
    // The watcher of the workspace's files tells the clients.
    [CHANNELS.REORDER]: (_ctx, workspaceId: string, orderedIds: string[]) =>
      reorderStatuses(getWorkspaceOrThrow(workspaceId).rootPath, orderedIds),
  })
}
