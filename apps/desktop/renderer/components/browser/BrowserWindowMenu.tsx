/*
 * Offers to hide the browser window or close its page, and keeps the toolbar's owner informed of
 * the menu. Opening and closing by the user goes through `change`, which updates local state and
 * reports it. A forced close comes from the other side and only sets the state.
 */
import { Button } from '@lumet/ui/controls/Button'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { EllipsisVertical, EyeOff, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { BrowserToolbarApi } from '../../../transport/pane-view'

export function BrowserWindowMenu({ toolbar }: { toolbar: BrowserToolbarApi }) {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  // Closing through the state doesn't trigger `onOpenChange`, so a forced close isn't reported
  // back. The returned value serves as cleanup.
  useEffect(() => toolbar.onForceCloseMenu(() => setOpen(false)), [toolbar])
  // The menu is controlled, so without `setOpen` it would neither open nor close.
  const change = (open: boolean) => {
    setOpen(open)
    void toolbar.setMenuGeometry(open)
  }
  return (
    <DropdownMenu open={isOpen} onOpenChange={change}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={t('browser.more')}
          className="text-muted-foreground"
        >
          <EllipsisVertical />
        </Button>
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent align="end">
        <StyledDropdownMenuItem onSelect={() => void toolbar.hideWindow()}>
          <EyeOff />
          {t('browser.hideWindow')}
        </StyledDropdownMenuItem>
        <StyledDropdownMenuItem onSelect={() => void toolbar.closeWindowEntirely()}>
          <X />
          {t('browser.closePage')}
        </StyledDropdownMenuItem>
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}
