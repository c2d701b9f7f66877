import { call, push } from '../contract'

/** The files as they stand, unchecked; null for a missing one. */
export const PERMISSIONS = {
  getWorkspacePermissions: call<(workspaceId: string) => Promise<unknown>>('workspace:getPermissions'),
  getDefaultPermissions: call<() => Promise<{ config: unknown; path: string }>>('permissions:getDefaults'),
  onDefaultPermissionsChanged: push<[]>('permissions:defaultsChanged'),
}
