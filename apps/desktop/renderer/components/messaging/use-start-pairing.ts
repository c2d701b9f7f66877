import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { useStore } from 'jotai'
import { useTranslation } from 'react-i18next'
import { messagingDialogAtom, type MessagingDialogState } from '@/atoms/messaging'
import { classifyMessagingError } from './messaging-errors'

/** Opens the pairing dialog and asks the server for a code to show in it. */
export function useStartPairing(): (platform: MessagingPlatform, sessionId: string) => Promise<void> {
  const { t } = useTranslation()
  const store = useStore()
  return async (platform, sessionId) => {
    const waiting: MessagingDialogState = { kind: 'pairing', platform, sessionId }
    store.set(messagingDialogAtom, waiting)
    const answer = await window.desktopApi
      .generateMessagingPairingCode(sessionId, platform)
      .catch((error: unknown) => ({ error: classifyMessagingError(error, t) }))
    // Closed meanwhile, it stays closed.
    if (store.get(messagingDialogAtom) === waiting) store.set(messagingDialogAtom, { ...waiting, ...answer })
  }
}
