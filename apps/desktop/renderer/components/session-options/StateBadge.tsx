import { getDefaultStatusColor, resolveEntityColor } from '@lumet/shared/colors/resolve-color'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { Popover, PopoverContent, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { ChevronDown } from 'lucide-react'
import { useState, type CSSProperties } from 'react'
import { useTranslation } from 'react-i18next'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { SessionStatusMenu } from '@/components/session-list/SessionStatusMenu'
import { useTheme } from '@/contexts/theme/theme-context'
import { dispatchFocusInputEvent } from '@/lib/focus-input-events'
import { getStatusLabel } from '@/lib/status-label'

export interface StateBadgeProps {
  state: StatusConfig
  sessionStatuses: StatusConfig[]
  onSessionStatusChange?: (statusId: string) => void
  sessionId: string
  workspaceId: string | null
}

/** A session's status in its colour, and the others to choose from. */
export function StateBadge({
  state,
  sessionStatuses,
  onSessionStatusChange,
  sessionId,
  workspaceId,
}: StateBadgeProps) {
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
          statuses={sessionStatuses}
          activeStatusId={state.id}
          workspaceId={workspaceId}
          onSelect={(statusId) => {
            setIsOpen(false)
            onSessionStatusChange?.(statusId)
          }}
        />
      </PopoverContent>
    </Popover>
  )
}
