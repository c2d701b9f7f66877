import { getDefaultStatusColor, resolveEntityColor } from '@lumet/shared/colors/resolve-color'
import { FALLBACK_STATUS_ID } from '@lumet/shared/statuses/default-statuses'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { useAtomValue } from 'jotai'
import { ChevronDown } from 'lucide-react'
import { useState, type CSSProperties } from 'react'
import { useTranslation } from 'react-i18next'
import { NEW_SESSION_DRAFT_ID, newSessionDraftAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { SessionStatusMenu } from '@/components/session-list/SessionStatusMenu'
import { useChat } from '@/contexts/chat-context'
import { useTheme } from '@/contexts/theme/theme-context'
import { useSessionField } from '@/hooks/use-session-field'
import { dispatchFocusInputEvent } from '@/lib/focus-input-events'
import { getStatusLabel } from '@/lib/status-label'

/** A session's status in its colour, and the others to choose from. The unsent chat shows one that was picked while writing. */
export function StateBadge() {
  const { sessionId, changeSettings } = useChat()
  const statuses = useAtomValue(sessionStatusesAtom)
  const currentId = useSessionField(sessionId, 'sessionStatus') || FALLBACK_STATUS_ID
  const state = statuses.find(({ id }) => id === currentId)
  const isPicked = useAtomValue(newSessionDraftAtom).createOptions.sessionStatus !== undefined
  if (!state || (sessionId === NEW_SESSION_DRAFT_ID && !isPicked)) return null
  return (
    <StatusPopover
      state={state}
      statuses={statuses}
      sessionId={sessionId}
      onSelect={(sessionStatus) => changeSettings({ sessionStatus })}
    />
  )
}

interface StatusPopoverProps {
  state: StatusConfig
  statuses: StatusConfig[]
  sessionId: string
  onSelect: (statusId: string) => void
}

function StatusPopover({ state, statuses, sessionId, onSelect }: StatusPopoverProps) {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const { t } = useTranslation()
  const { isDark } = useTheme()
  const [isOpen, setIsOpen] = useState(false)
  const tint = resolveEntityColor(state.color ?? getDefaultStatusColor(state.id), isDark)
  const label = getStatusLabel(state)
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        type="button"
        aria-label={t('session.statusOf', { status: label })}
        style={{ '--tint': tint } as CSSProperties}
        className="flex h-7 min-w-0 items-center gap-1.5 rounded-md bg-[color-mix(in_oklab,var(--tint)_6%,var(--background))] px-2 text-xs font-medium text-[color-mix(in_oklab,var(--tint)_20%,var(--foreground))] hover:bg-[color-mix(in_oklab,var(--tint)_12%,var(--background))] data-[state=open]:bg-[color-mix(in_oklab,var(--tint)_12%,var(--background))]"
      >
        <StatusIcon status={state} workspaceId={workspaceId} />
        <span className="truncate">{label}</span>
        <ChevronDown className="size-3 shrink-0 opacity-60" />
      </PopoverTrigger>
      <PopoverContent
        side="top"
        align="end"
        className="p-0"
        onCloseAutoFocus={(event) => {
          event.preventDefault()
          dispatchFocusInputEvent({ sessionId })
        }}
      >
        <SessionStatusMenu
          statuses={statuses}
          activeStatusId={state.id}
          workspaceId={workspaceId}
          onSelect={(statusId) => {
            setIsOpen(false)
            onSelect(statusId)
          }}
        />
      </PopoverContent>
    </Popover>
  )
}
