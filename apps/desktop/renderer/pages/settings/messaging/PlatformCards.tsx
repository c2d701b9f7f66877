/*
 * Renders the settings cards for Telegram and WhatsApp. Each card reads its platform's runtime
 * status, owns the open state of its connect dialog, and hands its own menu items to the shared
 * `PlatformCard`, which decides whether the connect button, the menu or both are shown. Menu
 * actions call the desktop API and report the outcome in a toast. They do not touch the status
 * themselves: the card changes when `usePlatformRuntime` delivers a new one.
 */
import { errorText } from '@lumet/core/error-text'
import type { MessagingPlatformRuntimeInfo } from '@lumet/shared/protocol/messaging-types'
import { Button } from '@lumet/ui/controls/Button'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
} from '@lumet/ui/controls/StyledDropdown'
import { nameWith } from '@lumet/ui/lib/name-with'
import type { TFunction } from 'i18next'
import { Ellipsis } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { MessagingPlatformIcon } from '@/components/messaging/MessagingPlatformIcon'
import { TelegramConnectDialog } from '@/components/messaging/TelegramConnectDialog'
import { WhatsAppConnectDialog } from '@/components/messaging/WhatsAppConnectDialog'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { BoundChats } from './BoundChats'
import { usePlatformRuntime } from './use-platform-runtime'

export function TelegramCard({ workspaceId }: { workspaceId: string }) {
  const { t } = useTranslation()
  const runtime = usePlatformRuntime(workspaceId, 'telegram')
  // Shared by the connect button and the menu's reconfigure item. The dialog tells the two cases
  // apart by `runtime.connected`.
  const [isOpen, setOpen] = useState(false)
  const disconnect = () =>
    sayHowItWent(window.desktopApi.disconnectMessagingPlatform('telegram'), t, 'telegram')
  return (
    <>
      <PlatformCard runtime={runtime} onConnect={() => setOpen(true)}>
        <StyledDropdownMenuItem onClick={() => afterMenu(() => setOpen(true))}>
          {t('settings.messaging.telegram.reconfigure')}
        </StyledDropdownMenuItem>
        <StyledDropdownMenuSeparator />
        <StyledDropdownMenuItem variant="destructive" onClick={() => void disconnect()}>
          {t('settings.messaging.telegram.disconnect')}
        </StyledDropdownMenuItem>
      </PlatformCard>
      <TelegramConnectDialog open={isOpen} onOpenChange={setOpen} reconfigure={runtime.connected} />
    </>
  )
}

export function WhatsAppCard({ workspaceId }: { workspaceId: string }) {
  const { t } = useTranslation()
  const runtime = usePlatformRuntime(workspaceId, 'whatsapp')
  const [isOpen, setOpen] = useState(false)
  const disconnect = () =>
    sayHowItWent(window.desktopApi.disconnectMessagingPlatform('whatsapp'), t, 'whatsapp')
  // Separate from `disconnect`, as it calls another API method, but a success shows the same
  // "disconnected" toast.
  const forget = () => sayHowItWent(window.desktopApi.forgetMessagingPlatform('whatsapp'), t, 'whatsapp')
  return (
    <>
      <PlatformCard runtime={runtime} onConnect={() => setOpen(true)}>
        <StyledDropdownMenuItem onClick={() => afterMenu(() => setOpen(true))}>
          {t('settings.messaging.whatsapp.reconnect')}
        </StyledDropdownMenuItem>
        <StyledDropdownMenuItem onClick={() => void disconnect()}>
          {t('settings.messaging.whatsapp.disable')}
        </StyledDropdownMenuItem>
        <StyledDropdownMenuSeparator />
        <StyledDropdownMenuItem variant="destructive" onClick={() => void forget()}>
          {t('settings.messaging.whatsapp.forget')}
        </StyledDropdownMenuItem>
      </PlatformCard>
      <WhatsAppConnectDialog open={isOpen} onOpenChange={setOpen} />
    </>
  )
}

/** A closing menu would take the focus out of a dialog that opens in the same moment. */
function afterMenu(open: () => void): void {
  // The callback runs before the next repaint, once the click that closes the menu has been
  // handled. The connect button opens its dialog directly, as no menu closes there.
  requestAnimationFrame(open)
}

/**
 * Takes a promise that is already running, so the API call starts before this function does. A
 * rejection ends in a toast here, which is why callers can drop the result with `void`.
 */
async function sayHowItWent(
  end: Promise<unknown>,
  t: TFunction,
  platform: 'telegram' | 'whatsapp',
): Promise<void> {
  try {
    await end
    toast.success(t(`settings.messaging.${platform}.disconnected`))
  } catch (error) {
    // `||` rather than `??`, so that an empty error text also falls back to the general message.
    toast.error(errorText(error) || t('common.error'))
  }
}

/**
 * The button and the menu depend on separate conditions. A platform that was never set up shows
 * only the button, one that is configured but not connected shows both, and a connected one shows
 * only the menu.
 */
function PlatformCard({
  runtime,
  onConnect,
  children,
}: {
  runtime: MessagingPlatformRuntimeInfo
  onConnect: () => void
  /** The menu of a platform that is connected, or was to be. */
  children: ReactNode
}) {
  const { t } = useTranslation()
  const { platform, connected, configured } = runtime
  // Also passed to `nameWith` for the button labels, since both cards show the same "connect" text
  // and the menu button has only an icon.
  const title = t(`settings.messaging.${platform}.title`)
  return (
    <SettingsCard divided={false}>
      <SettingsRow
        label={
          <span className="flex items-center gap-2.5">
            <MessagingPlatformIcon platform={platform} size={22} />
            {title}
          </span>
        }
        description={`${t(`settings.messaging.${platform}.apiDescription`)} · ${buildDescription(runtime, t)}`}
      >
        {!connected && (
          <Button variant="outline" aria-label={nameWith(t('common.connect'), title)} onClick={onConnect}>
            {t('common.connect')}
          </Button>
        )}
        {(connected || configured) && (
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <Button variant="ghost" size="icon" aria-label={nameWith(t('common.more'), title)}>
                <Ellipsis />
              </Button>
            </DropdownMenuTrigger>
            <StyledDropdownMenuContent align="end">{children}</StyledDropdownMenuContent>
          </DropdownMenu>
        )}
      </SettingsRow>
      <BoundChats platform={platform} />
    </SettingsCard>
  )
}

/**
 * Picks the status text that follows the platform's description. The order matters: a connection
 * wins over `state`, so a `lastError` left on a connected platform is not shown.
 */
function buildDescription(
  { platform, connected, state, identity, lastError }: MessagingPlatformRuntimeInfo,
  t: TFunction,
): string {
  // The identity can be missing while connected; the plain "connected" text below covers that. The
  // two translations name their placeholder differently, `name` for WhatsApp and `username` for
  // Telegram.
  if (connected && identity) {
    return platform === 'whatsapp'
      ? t('dialog.whatsapp.connectedAs', { name: identity })
      : t('settings.messaging.telegram.validBot', { username: identity })
  }
  if (connected) return t(`settings.messaging.${platform}.connected`)
  if (state === 'connecting') return t('dialog.whatsapp.starting')
  // An error state without a message falls through to "not connected", so the description is not
  // left blank.
  if (state === 'error' && lastError) return lastError
  return t(`settings.messaging.${platform}.notConnected`)
}
