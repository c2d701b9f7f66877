import { DropdownMenuShortcut, StyledDropdownMenuItem } from '@lumet/ui/controls/StyledDropdown'
import type { ReactNode } from 'react'
import type { ActionId } from '@/actions/actions'
import { useHotkeyLabel, useActionRegistry } from '@/actions/use-action'

export interface ActionMenuItemProps {
  action: ActionId
  /** In place of the action. */
  onClick?: () => void
  children: ReactNode
}

/** An action of the app, with its key. */
export function ActionMenuItem({ action, onClick, children }: ActionMenuItemProps) {
  const { execute } = useActionRegistry()
  const hotkey = useHotkeyLabel(action)
  // An open menu would take the focus back from where the action leads.
  const executeOnceClosed = () => void setTimeout(() => execute(action))
  return (
    <StyledDropdownMenuItem onSelect={onClick ?? executeOnceClosed}>
      {children}
      {hotkey && <DropdownMenuShortcut>{hotkey}</DropdownMenuShortcut>}
    </StyledDropdownMenuItem>
  )
}
