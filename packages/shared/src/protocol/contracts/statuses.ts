/*
 * Types listing and reordering a workspace's statuses. A new order is sent as a list of ids, and
 * the push names only the workspace, so listeners list again.
 */
import type { StatusConfig } from '../../statuses/status-types'
import { call, push } from '../contract'

export const STATUSES = {
  listStatuses: call<(workspaceId: string) => Promise<StatusConfig[]>>('statuses:list'),
  reorderStatuses: call<(workspaceId: string, orderedIds: string[]) => Promise<void>>('statuses:reorder'),
  onStatusesChanged: push<[workspaceId: string]>('statuses:changed'),
}
