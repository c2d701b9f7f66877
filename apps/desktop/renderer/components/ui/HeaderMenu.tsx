import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
} from '@lumet/ui/controls/StyledDropdown'
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { AppWindow, Ellipsis } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { PanelHeaderCenterButton } from './PanelHeaderCenterButton'

export async function openInNewWindow(route: string): Promise<void> {
  const separator = route.includes('?') ? '&' : '?'
  try {
    await window.desktopApi.openUrl(`${DEEP_LINK_SCHEME}://${route}${separator}window=focused`)
  } catch (error) {
    console.error('[HeaderMenu] openUrl failed:', error)
  }
}

/** The menu at the end of a page's header: the page's own items, and its way into a window of its own. */
export function HeaderMenu({ route, children }: { route: string; children?: ReactNode }) {
  const { t } = useTranslation()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <PanelHeaderCenterButton icon={<Ellipsis />} aria-label={t('common.more')} />
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent align="end">
        {children}
        {children && <StyledDropdownMenuSeparator />}
        <StyledDropdownMenuItem onClick={() => void openInNewWindow(route)}>
          <AppWindow />
          {t('sessionMenu.openInNewWindow')}
        </StyledDropdownMenuItem>
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}
