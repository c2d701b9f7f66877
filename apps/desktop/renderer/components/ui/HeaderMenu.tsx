/*
 * Draws the menu behind the ellipsis button of a page header. The caller's items come first, then
 * the item that opens the page's route in another window, then a help link if the page has one.
 * `openInNewWindow` does its work through a deep link and is exported, so it can be used without
 * the menu.
 */
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
} from '@lumet/ui/controls/StyledDropdown'
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { AppWindow, Ellipsis, ExternalLink } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { getDocUrl, type DocFeature } from '@/lib/doc-url'
import { openOutside } from '@/operations/open-url'
import { orSayWhyNot } from '@/operations/say-why-not'
import { PanelHeaderCenterButton } from './PanelHeaderCenterButton'

export async function openInNewWindow(route: string): Promise<void> {
  // A route may already have a query: "a?b=1" becomes "a?b=1&window=focused", and plain "a"
  // becomes "a?window=focused".
  const separator = route.includes('?') ? '&' : '?'
  const opening = window.desktopApi.openUrl(`${DEEP_LINK_SCHEME}://${route}${separator}window=focused`)
  // The pending promise is handed over, with the key of a general failure text, so that a rejected
  // opening is dealt with there.
  await orSayWhyNot(opening, 'common.failed')
}

export interface HeaderMenuProps {
  route: string
  /** Of what the help tells about this page. */
  helpFeature?: DocFeature
  /** The page's own items. */
  children?: ReactNode
}

/** The menu at the end of a page's header: the page's own items, its way into a window of its own, and its help. */
export function HeaderMenu({ route, helpFeature, children }: HeaderMenuProps) {
  const { t } = useTranslation()
  // Without a help feature this stays undefined, and both the link and its separator are left out.
  const helpUrl = helpFeature && getDocUrl(helpFeature)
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
        {helpUrl && (
          <>
            <StyledDropdownMenuSeparator />
            <StyledDropdownMenuItem onClick={() => openOutside(helpUrl)}>
              <ExternalLink />
              {t('common.learnMore')}
            </StyledDropdownMenuItem>
          </>
        )}
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}
