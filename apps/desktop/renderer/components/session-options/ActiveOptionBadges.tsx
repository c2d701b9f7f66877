/*
 * Lays out what can be set for the current chat as a row of badges. The left part wraps and may
 * shrink, so the info badge stays at its right, level with the first line. An unsent chat gets no
 * info badge.
 */
import { useTranslation } from 'react-i18next'
import { Info } from 'lucide-react'
import { isUnsentChat } from '@/atoms/page-cells'
import { ActiveTasksBar } from '@/components/background-tasks/ActiveTasksBar'
import { PermissionModeDropdown } from '@/components/permission-mode/PermissionModeDropdown'
import { SessionInfoPopover } from '@/components/session-info/SessionInfoPopover'
import { MetadataBadge } from '@/components/ui/MetadataBadge'
import { useChat } from '@/contexts/chat-context'
import { SessionLabels } from './SessionLabels'
import { StateBadge } from './StateBadge'

/** What is set for a chat, above its composer; each is changed where it stands. */
export function ActiveOptionBadges() {
  const { t } = useTranslation()
  // Only the info popover is handed the id. The other badges get no props, so this row has to be
  // rendered inside the chat context that they read.
  const { sessionId } = useChat()
  return (
    <div className="flex items-start gap-1.5 pb-2">
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-1.5 *:min-h-[30px]">
        <PermissionModeDropdown />
        <StateBadge />
        <ActiveTasksBar />
        <SessionLabels />
      </div>
      {!isUnsentChat(sessionId) && (
        <SessionInfoPopover
          sessionId={sessionId}
          trigger={
            <MetadataBadge
              label={t('common.info')}
              icon={<Info className="size-3.5 opacity-70" />}
              interactive
            />
          }
        />
      )}
    </div>
  )
}
