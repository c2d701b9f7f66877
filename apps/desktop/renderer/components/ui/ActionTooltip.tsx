import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import type { ReactElement } from 'react'
import { useTranslation } from 'react-i18next'
import { getActionTextKey } from '@/actions/action-text'
import type { ActionId } from '@/actions/actions'
import { useHotkeyLabel } from '@/actions/use-action'

/** Says what the control does, and by which key. */
export function ActionTooltip({ action, children }: { action: ActionId; children: ReactElement }) {
  const { t } = useTranslation()
  const hotkey = useHotkeyLabel(action)
  return (
    <Tooltip>
      <TooltipTrigger>{children}</TooltipTrigger>
      <TooltipContent>
        {t(getActionTextKey(action))}
        {hotkey && <kbd className="ml-2 font-sans text-xs opacity-60">{hotkey}</kbd>}
      </TooltipContent>
    </Tooltip>
  )
}
