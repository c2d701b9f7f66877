import { StyledDropdownMenuItem } from '@lumet/ui/controls/StyledDropdown'
import type { ReactNode } from 'react'
import type { ActionId } from '@/actions/actions'
import { useActionLabel } from '@/actions/use-action'

export interface ActionMenuItemProps {
  action: ActionId
  /** The item only runs this, never the action itself. */
  onClick?: () => void
  /** In place of the action's name. */
  children?: ReactNode
}

export function ActionMenuItem({ action, onClick, children }: ActionMenuItemProps) {
  const { label, hotkey } = useActionLabel(action)
  return (
    <StyledDropdownMenuItem onClick={() => onClick?.()}>
      {children || label}
      {hotkey && <span className="ml-auto pl-4 text-xs text-muted-foreground">{hotkey}</span>}
    </StyledDropdownMenuItem>
  )
}
