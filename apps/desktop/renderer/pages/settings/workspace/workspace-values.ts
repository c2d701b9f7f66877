import { PERMISSION_MODE_ORDER, type PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { WorkspaceSettings } from '@lumet/shared/protocol/app-requests'

/** What the page changes, without gaps. */
export interface WorkspaceValues {
  name: string
  workingDirectory: string | undefined
  localMcpEnabled: boolean
  enabledSourceSlugs: string[]
  cyclablePermissionModes: PermissionMode[]
}

export function toWorkspaceValues(settings: WorkspaceSettings): WorkspaceValues {
  const { name = '', workingDirectory, localMcpEnabled = true, enabledSourceSlugs = [] } = settings
  const modes = settings.cyclablePermissionModes ?? []
  return {
    name,
    workingDirectory,
    localMcpEnabled,
    enabledSourceSlugs,
    cyclablePermissionModes: modes.length >= 2 ? modes : [...PERMISSION_MODE_ORDER],
  }
}

/**
 * The modes in the order in which they were switched on. It begins with "allow-all", if that is on: lists that end
 * with it were once the defaults, and are read as all modes. The cycle is the same wherever it begins.
 */
export function toggleMode(modes: PermissionMode[], mode: PermissionMode, isOn: boolean): PermissionMode[] {
  const changed = isOn ? [...modes, mode] : modes.filter((other) => other !== mode)
  const start = changed.indexOf('allow-all')
  return start > 0 ? [...changed.slice(start), ...changed.slice(0, start)] : changed
}
