import { call, push } from '../contract'

export const PERMISSIONS = {
  getWorkspacePermissions: call('workspace:getPermissions'),
  getDefaultPermissions: call('permissions:getDefaults'),
  onDefaultPermissionsChanged: push<[]>('permissions:defaultsChanged'),
}
