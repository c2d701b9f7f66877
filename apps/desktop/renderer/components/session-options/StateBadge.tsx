/*
 * Shows the status of the current chat as a badge that opens a menu of all statuses. The outer
 * component turns the session's stored id into an entry of the status list and decides whether
 * there is anything to draw; the inner one owns the popover and its open state. A choice goes back
 * up through onSelect into changeSettings, and the badge changes once the session field does.
 */
import { getDefaultStatusColor, resolveEntityColor } from '@lumet/shared/colors/resolve-color'
import { FALLBACK_STATUS_ID } from '@lumet/shared/statuses/default-statuses'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { useAtomValue } from 'jotai'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { isUnsentChat, sessionStatusesAtom, unsentChatAtomFamily } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { SessionStatusMenu } from '@/components/session-list/SessionStatusMenu'
import { MetadataBadge } from '@/components/ui/MetadataBadge'
import { useChat } from '@/contexts/chat-context'
import { useTheme } from '@/contexts/theme/theme-context'
import { useSessionField } from '@/hooks/use-session-field'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'

/** A session's status in its colour, and the others to choose from. The unsent chat shows one that was picked while writing. */
export function StateBadge() {
  const { sessionId, changeSettings } = useChat()
  const statuses = useAtomValue(sessionStatusesAtom)
  // An empty id falls back too, not only a missing one, because of the || operator.
  const currentId = useSessionField(sessionId, 'sessionStatus') || FALLBACK_STATUS_ID
  // Undefined when the list holds no entry of that id, for instance while the list is empty; then
  // no badge is drawn.
  const state = statuses.find(({ id }) => id === currentId)
  // An unsent chat would otherwise show the fallback status as if somebody had chosen it.
  const isPicked = useAtomValue(unsentChatAtomFamily(sessionId)).createOptions.sessionStatus !== undefined
  if (!state || (isUnsentChat(sessionId) && !isPicked)) return null
  return (
    <StatusPopover
      state={state}
      statuses={statuses}
      onSelect={(sessionStatus) => changeSettings({ sessionStatus })}
    />
  )
}

interface StatusPopoverProps {
  state: StatusConfig
  statuses: StatusConfig[]
  onSelect: (statusId: string) => void
}

/**
 * Mounted only while there is a status to show, so the open state is lost when the badge goes.
 */
function StatusPopover({ state, statuses, onSelect }: StatusPopoverProps) {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const { t } = useTranslation()
  const { isDark } = useTheme()
  const [isOpen, setIsOpen] = useState(false)
  const label = getSessionStatusDisplayLabel(state)
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <MetadataBadge
          label={label}
          aria-label={t('session.statusOf', { status: label })}
          icon={<StatusIcon status={state} workspaceId={workspaceId} />}
          badgeColor={resolveEntityColor(state.color ?? getDefaultStatusColor(state.id), isDark)}
          interactive
          isActive={isOpen}
          showChevron
        />
      </PopoverTrigger>
      <PopoverContent side="top" align="end" className="p-0">
        <SessionStatusMenu
          statuses={statuses}
          activeStatusId={state.id}
          workspaceId={workspaceId}
          onSelect={(statusId) => {
            // The popover is controlled, so a choice has to close it here.
            setIsOpen(false)
            onSelect(statusId)
          }}
        />
      </PopoverContent>
    </Popover>
  )
}
