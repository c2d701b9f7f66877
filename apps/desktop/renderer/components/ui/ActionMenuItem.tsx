import { DropdownMenuShortcut, StyledDropdownMenuItem } from '@lumet/ui/controls/StyledDropdown'
import type { ReactNode } from 'react'
import type { ActionId } from '@/actions/actions'
import { useActionLabel, useActionRegistry } from '@/actions/use-action'

export interface ActionMenuItemProps {
  action: ActionId
  /** In place of the action. */
  onClick?: () => void
  /** In place of the action's name. */
  children?: ReactNode
}

/** An action of the app, with its key. */
export function ActionMenuItem({ action, onClick, children }: ActionMenuItemProps) {
  const { execute } = useActionRegistry()
  const { label, hotkey } = useActionLabel(action)
  // An open menu would take the focus back from where the action leads.
  const executeOnceClosed = () => void setTimeout(() => execute(action))
  return (
    <StyledDropdownMenuItem onSelect={onClick ?? executeOnceClosed}>
      {children || label}
      {hotkey && <DropdownMenuShortcut>{hotkey}</DropdownMenuShortcut>}
    </StyledDropdownMenuItem>
  )
}
