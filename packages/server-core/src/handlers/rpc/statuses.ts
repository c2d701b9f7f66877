/*
 * Lists the statuses of a workspace and stores a new order for them, both by way of its root
 * folder. An unknown workspace makes either call fail, since the root is looked up before the
 * statuses are touched.
 */
import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import { STATUSES } from '@lumet/shared/protocol/contracts/statuses'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { listStatuses } from '@lumet/shared/statuses/status-file'
import { reorderStatuses } from '@lumet/shared/statuses/status-operations'
import { registerHandlers } from '../register-handlers'

export function registerStatusesHandlers(server: RpcServer): void {
  registerHandlers(server, STATUSES, {
    listStatuses: (_ctx, workspaceId) => listStatuses(getWorkspaceOrThrow(workspaceId).rootPath),
    // The watcher of the workspace's files tells the clients.
    reorderStatuses: (_ctx, workspaceId, orderedIds) =>
      reorderStatuses(getWorkspaceOrThrow(workspaceId).rootPath, orderedIds),
  })
}
