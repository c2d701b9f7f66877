import { PermissionModeDropdown } from '@/components/permission-mode/PermissionModeDropdown'
import { StateBadge } from './StateBadge'

/** What is set for a chat, above its composer; each is changed where it stands. */
export function ActiveOptionBadges() {
  return (
    <div className="flex items-center gap-1.5 pb-2">
      <PermissionModeDropdown />
      <StateBadge />
    </div>
  )
}
