/*
 * Puts the Telegram and WhatsApp cards under one heading and hands both the id of the window's
 * workspace.
 */
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { TelegramCard, WhatsAppCard } from './messaging/PlatformCards'

/** The platforms on which people can talk to the workspace's sessions, and the chats that do. */
export function MessagingSettingsPage() {
  const { t } = useTranslation()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  // Both cards need an id, so without a workspace nothing is drawn, not even the frame. The return
  // stands below the hooks because React needs them called in the same order on each render.
  if (!workspaceId) return null
  return (
    <SettingsPageFrame page="messaging">
      <SettingsSection title={t('settings.messaging.title')}>
        <TelegramCard workspaceId={workspaceId} />
        <WhatsAppCard workspaceId={workspaceId} />
      </SettingsSection>
    </SettingsPageFrame>
  )
}
