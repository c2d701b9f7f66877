/*
 * Draws the statuses of the window's workspace as menu items, for the menu of one session and for
 * that of a selection. It changes nothing itself: the chosen id goes to onSelect.
 */
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { useAtomValue } from 'jotai'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'

export interface StatusMenuItemsProps {
  /** That of all sessions to which the menu belongs. */
  activeStatusId?: string
  onSelect: (statusId: string) => void
}

/** An item for each status of the workspace. */
export function StatusMenuItems({ activeStatusId, onSelect }: StatusMenuItemsProps) {
  const { MenuItem } = useMenuComponents()
  const statuses = useAtomValue(sessionStatusesAtom)
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  // Without an active id no item is marked. The fallback to undefined leaves aria-current out,
  // where React would write false into the attribute.
  return statuses.map((status) => (
    <MenuItem
      key={status.id}
      aria-current={status.id === activeStatusId || undefined}
      className={status.id === activeStatusId ? 'bg-foreground/5' : undefined}
      onClick={() => onSelect(status.id)}
    >
      <StatusIcon status={status} workspaceId={workspaceId} />
      {getSessionStatusDisplayLabel(status)}
    </MenuItem>
  ))
}
