import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { getStatusLabel } from '@/lib/status-label'

export interface StatusMenuItemsProps {
  /** That of all sessions to which the menu belongs. */
  activeStatusId?: string
  onSelect: (statusId: string) => void
}

/** An item for each status of the workspace. */
export function StatusMenuItems({ activeStatusId, onSelect }: StatusMenuItemsProps) {
  const { MenuItem } = useMenuComponents()
  const { sessionStatuses, activeWorkspaceId } = useAppShellContext()
  return sessionStatuses?.map((status) => (
    <MenuItem
      key={status.id}
      aria-current={status.id === activeStatusId || undefined}
      className={status.id === activeStatusId ? 'bg-foreground/5' : undefined}
      onClick={() => onSelect(status.id)}
    >
      <StatusIcon status={status} workspaceId={activeWorkspaceId} />
      {getStatusLabel(status)}
    </MenuItem>
  ))
}
