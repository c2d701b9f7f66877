/*
 * Renders a submenu for one session that offers Telegram and WhatsApp as chats to join it to, plus
 * a way into the messaging settings. Choosing a platform reads the messaging config first and then
 * goes one of three ways: straight to pairing, to the WhatsApp connect dialog, or to the handling
 * of a missing Telegram bot. No dialog is rendered here. They are requested through the shared
 * messagingDialogAtom, which useStartPairing writes as well.
 */
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { useSetAtom } from 'jotai'
import { MessageSquare, Settings } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { messagingDialogAtom } from '@/atoms/messaging'
import { navigate, routes } from '@/navigation/navigate'
import { MessagingPlatformIcon, PLATFORM_NAMES } from './MessagingPlatformIcon'
import { useStartPairing } from './use-start-pairing'

export interface MessagingSessionMenuItemProps {
  sessionId: string
  /** By default the settings are opened. */
  onTelegramNotConfigured?: () => void
}

/** The part of a session's menu that joins it to a chat on another platform. */
export function MessagingSessionMenuItem({
  sessionId,
  onTelegramNotConfigured,
}: MessagingSessionMenuItemProps) {
  const { t } = useTranslation()
  const { MenuItem, Separator, Sub, SubTrigger, SubContent } = useMenuComponents()
  const setDialog = useSetAtom(messagingDialogAtom)
  const startPairing = useStartPairing()
  const openSettings = () => navigate(routes.view.settings('messaging'))
  const askForBot = () => {
    openSettings()
    toast.info(t('toast.telegramNotConfiguredOpenSettings'))
  }
  const connect = async (platform: MessagingPlatform) => {
    // When it can't be read, the server says at the next step what is wrong.
    const config = await window.desktopApi.getMessagingConfig().catch(() => undefined)
    // A failed read leaves config undefined and is treated like a connected platform, so the
    // pairing request still goes out and its error text ends up in the pairing dialog.
    if (!config || config.runtime[platform].connected) return startPairing(platform, sessionId)
    // The session id goes along in the dialog's state, so that whoever shows the dialog knows
    // which session to pair afterwards.
    if (platform === 'whatsapp') setDialog({ kind: 'wa_connect', continueToPairingSessionId: sessionId })
    else (onTelegramNotConfigured ?? askForBot)()
  }
  return (
    <Sub>
      <SubTrigger>
        <MessageSquare /> {t('sessionMenu.connectMessaging')}
      </SubTrigger>
      <SubContent>
        {(['telegram', 'whatsapp'] as const).map((platform) => (
          <MenuItem key={platform} onClick={() => void connect(platform)}>
            <MessagingPlatformIcon platform={platform} /> {PLATFORM_NAMES[platform]}
          </MenuItem>
        ))}
        <Separator />
        <MenuItem onClick={openSettings}>
          <Settings /> {t('sessionMenu.messagingSettings')}
        </MenuItem>
      </SubContent>
    </Sub>
  )
}
