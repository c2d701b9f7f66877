/*
 * Gives the menu items for a session that already has a share link. Opening and copying use the
 * link itself, while updating and ending the share go by the session id through session-commands.
 */
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { Copy, Globe, RefreshCw, Unlink } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { openOutside } from '@/operations/open-url'
import { copyText, stopSharing, updateShare } from './session-commands'

/**
 * The caller must have a link already; the session menu draws these items in a submenu only when
 * sharedUrl is set.
 */
export function ShareMenuItems({ sessionId, sharedUrl }: { sessionId: string; sharedUrl: string }) {
  const { t } = useTranslation()
  const { MenuItem, Separator } = useMenuComponents()
  return (
    <>
      <MenuItem onClick={() => openOutside(sharedUrl)}>
        <Globe /> {t('sessionMenu.openInBrowser')}
      </MenuItem>
      <MenuItem onClick={() => void copyText(sharedUrl, 'toast.linkCopied')}>
        <Copy /> {t('sessionMenu.copyLink')}
      </MenuItem>
      <MenuItem onClick={() => void updateShare(sessionId)}>
        <RefreshCw /> {t('sessionMenu.updateShare')}
      </MenuItem>
      <Separator />
      <MenuItem variant="destructive" onClick={() => void stopSharing(sessionId)}>
        <Unlink /> {t('sessionMenu.stopSharing')}
      </MenuItem>
    </>
  )
}
