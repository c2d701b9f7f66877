/*
 * Draws a button that names the session's permission mode and opens a menu to change it. The mode
 * comes from the session options, the rows from PERMISSION_MODE_ORDER, and their icons, colours
 * and text keys from PERMISSION_MODE_LOOKS. Selecting a row only calls changeSettings: no choice
 * is held here, so the button follows once the session options bring the new mode.
 */
import { PERMISSION_MODE_ORDER, type PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { DropdownMenuLabel } from '@lumet/ui/controls/DropdownMenu'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { Check, ChevronDown } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { unansweredModeAtom } from '@/atoms/window-state'
import { useChat } from '@/contexts/chat-context'
import { useSessionOptionsFor } from '@/hooks/use-session-options'
import { PERMISSION_MODE_LOOKS } from './permission-mode-looks'

/** What the agent may do without asking: shown in the mode's colour, and changed here. */
export function PermissionModeDropdown() {
  const { sessionId, changeSettings } = useChat()
  const { permissionMode } = useSessionOptionsFor(sessionId)
  const { t } = useTranslation()
  // Renamed to a capital letter because JSX takes a lower-case tag for a DOM element. The lookup
  // needs an entry for the mode, or the destructuring throws.
  const { icon: Icon, nameKey, text, background } = PERMISSION_MODE_LOOKS[permissionMode]
  // While it holds a mode, a spinner replaces the icon and that mode's name is added. With 'ask'
  // current and 'safe' unanswered, the button keeps the colours and name of 'ask' and then
  // mentions the name of 'safe'.
  const unanswered = useAtomValue(unansweredModeAtom)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        type="button"
        // Shift+Tab changes it from the text field.
        aria-live="polite"
        className={cn(
          'flex h-7 min-w-0 shrink-0 items-center gap-1.5 rounded-md px-2.5 text-xs font-medium transition-[filter] hover:brightness-95 dark:hover:brightness-130',
          text,
          background,
        )}
      >
        {unanswered ? <Spinner className="size-3.5" /> : <Icon className="size-3.5 shrink-0" />}
        <span className="truncate">
          {t(nameKey)}
          {unanswered && ` – ${t('mode.unanswered', { mode: t(PERMISSION_MODE_LOOKS[unanswered].nameKey) })}`}
        </span>
        <ChevronDown className="size-3 shrink-0 opacity-60" />
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent side="top" align="start" minWidth="min-w-[260px]" className="max-w-[380px]">
        {PERMISSION_MODE_ORDER.map((mode) => (
          <PermissionModeItem
            key={mode}
            mode={mode}
            isCurrent={mode === permissionMode}
            onSelect={() => changeSettings({ permissionMode: mode })}
          />
        ))}
        <DropdownMenuLabel className="text-xs font-normal text-muted-foreground">
          {t('settings.orvan.general.toolApprovalModeDesc')}
        </DropdownMenuLabel>
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}

interface PermissionModeItemProps {
  mode: PermissionMode
  /**
   * Gives the row its check mark and aria-current. For the other rows the false becomes undefined,
   * so that React leaves the attribute out.
   */
  isCurrent: boolean
  /**
   * Runs for the current mode's row too, since that row is not disabled.
   */
  onSelect: () => void
}

function PermissionModeItem({ mode, isCurrent, onSelect }: PermissionModeItemProps) {
  const { t } = useTranslation()
  const { icon: Icon, nameKey, descriptionKey, text } = PERMISSION_MODE_LOOKS[mode]
  return (
    <StyledDropdownMenuItem
      onSelect={onSelect}
      aria-current={isCurrent || undefined}
      data-tutorial={`permission-mode-${mode}`}
    >
      <Icon className={cn('size-4!', text)} />
      <span className="min-w-0 flex-1 whitespace-normal">
        <span className="block">{t(nameKey)}</span>
        <span className="block text-xs text-muted-foreground">{t(descriptionKey)}</span>
      </span>
      {isCurrent && <Check className={cn('size-4!', text)} />}
    </StyledDropdownMenuItem>
  )
}
