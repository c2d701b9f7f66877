/*
 * Wraps a control in a tooltip that takes its label and key from the action, so the text follows
 * the action's id and isn't passed in by the caller.
 */
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import type { ReactElement } from 'react'
import type { ActionId } from '@/actions/actions'
import { useActionLabel } from '@/actions/use-action'

/** Says what the control does, and by which key. */
export function ActionTooltip({ action, children }: { action: ActionId; children: ReactElement }) {
  // `hotkey` may be empty; the label then stands alone.
  const { label, hotkey } = useActionLabel(action)
  return (
    <Tooltip>
      <TooltipTrigger>{children}</TooltipTrigger>
      <TooltipContent>
        {label}
        {hotkey && <kbd className="ml-2 font-sans text-xs opacity-60">{hotkey}</kbd>}
      </TooltipContent>
    </Tooltip>
  )
}
