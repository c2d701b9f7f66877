import { PermissionModeDropdown } from '@/components/permission-mode/PermissionModeDropdown'
import { SessionLabels } from './SessionLabels'
import { StateBadge } from './StateBadge'

/** What is set for a chat, above its composer; each is changed where it stands. */
export function ActiveOptionBadges() {
  return (
    <div className="flex flex-wrap items-center gap-1.5 pb-2 *:min-h-[30px]">
      <PermissionModeDropdown />
      <StateBadge />
      <SessionLabels />
    </div>
  )
}
