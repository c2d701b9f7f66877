import { mapOrvanModeToPermissionMode } from '@lumet/shared/dadud/backend/settings/engine-modes'
import type { OrvanCoreSettingsSnapshot } from '@lumet/shared/dadud/core/engine-settings-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'

/**
 * The app's mode, as the engine keeps it. A project's own settings count only when the user trusts the project, or it
 * could allow the agent everything.
 */
export function permissionModeFromOrvanCoreSettings({
  user,
  merged,
  workspaceTrusted,
}: OrvanCoreSettingsSnapshot): PermissionMode {
  const key = 'tools.approvalMode'
  const stored = user.values[key] ?? (workspaceTrusted ? merged.values[key] : undefined)
  return mapOrvanModeToPermissionMode(stored) ?? 'ask'
}
