import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { PermissionModeDropdown } from '@/components/permission-mode/PermissionModeDropdown'
import { StateBadge } from './StateBadge'

export interface ActiveOptionBadgesProps {
  sessionId: string
  workspaceId?: string
  /** Absent until the server has told it. */
  permissionMode?: PermissionMode
  onPermissionModeChange?: (mode: PermissionMode) => void
  sessionStatuses?: StatusConfig[]
  currentSessionStatus?: string
  onSessionStatusChange?: (statusId: string) => void
}

/** What is set for a session, above its composer; each is changed where it stands. */
export function ActiveOptionBadges({
  sessionId,
  workspaceId,
  permissionMode,
  onPermissionModeChange,
  sessionStatuses = [],
  currentSessionStatus,
  onSessionStatusChange,
}: ActiveOptionBadgesProps) {
  const state = sessionStatuses.find(({ id }) => id === (currentSessionStatus || 'todo'))
  if (!permissionMode && !state) return null
  return (
    <div className="flex items-center gap-1.5 pb-2">
      {permissionMode && (
        <PermissionModeDropdown
          permissionMode={permissionMode}
          onPermissionModeChange={onPermissionModeChange}
          sessionId={sessionId}
        />
      )}
      {state && (
        <StateBadge
          state={state}
          sessionStatuses={sessionStatuses}
          onSessionStatusChange={onSessionStatusChange}
          sessionId={sessionId}
          workspaceId={workspaceId ?? null}
        />
      )}
    </div>
  )
}
