/*
 * Puts the sidebar toggle, the logo menu and the history buttons into one absolutely placed row
 * above the panels. The sidebar's state stays with the parent, which gets the clicks through
 * onToggleSidebar. The history buttons take their state and actions from the navigation context,
 * which is therefore needed only while the window isn't compact.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useHotkeyLabel } from '@/actions/use-action'
import { PanelLeftRounded } from '@/components/icons/line-icons'
import { PanelHeaderCenterButton } from '@/components/ui/PanelHeaderCenterButton'
import { useNavigation } from '@/navigation/navigation-context'
import { LogoMenu } from '@/app/menu/LogoMenu'

export interface TopBarProps {
  /**
   * Leaves out the history buttons; the toggle and the menu stay.
   */
  isCompact: boolean
  onToggleSidebar: () => void
}

/** Buttons that float over the window's top left corner, level with the panels' headers. */
export function TopBar({ isCompact, onToggleSidebar }: TopBarProps) {
  const { t } = useTranslation()
  return (
    <div className="titlebar-no-drag absolute top-1.5 left-3 z-[calc(var(--z-panel)+10)] flex h-10.5 items-center">
      <PanelHeaderCenterButton
        icon={<PanelLeftRounded />}
        tooltip={t('menu.toggleSidebar')}
        onClick={onToggleSidebar}
      />
      <LogoMenu />
      {!isCompact && <HistoryButtons />}
    </div>
  )
}

function HistoryButtons() {
  const { t } = useTranslation()
  const { canGoBack, canGoForward, goBack, goForward } = useNavigation()
  // An action without a key label gives an empty text here, or the tooltip would read "undefined"
  // after the word.
  const backKey = useHotkeyLabel('nav.goBackAlt') ?? ''
  const forwardKey = useHotkeyLabel('nav.goForwardAlt') ?? ''
  return (
    <>
      <PanelHeaderCenterButton
        className="ml-1"
        icon={<ChevronLeft />}
        tooltip={`${t('common.back')} ${backKey}`}
        disabled={!canGoBack}
        onClick={goBack}
      />
      <PanelHeaderCenterButton
        icon={<ChevronRight />}
        tooltip={`${t('common.forward')} ${forwardKey}`}
        disabled={!canGoForward}
        onClick={goForward}
      />
    </>
  )
}
