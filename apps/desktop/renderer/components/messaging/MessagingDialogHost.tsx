/*
 * Picks the messaging dialog to show from one shared atom, so at most one is open. Once WhatsApp
 * is connected, pairing starts if the state names a session; otherwise the dialog just closes.
 */
import { useAtom } from 'jotai'
import { messagingDialogAtom } from '@/atoms/messaging'
import { PairingCodeDialog } from './PairingCodeDialog'
import { useStartPairing } from './use-start-pairing'
import { WhatsAppConnectDialog } from './WhatsAppConnectDialog'

/** Shows what a session's menu has opened, once the menu has closed. */
export function MessagingDialogHost() {
  const [dialog, setDialog] = useAtom(messagingDialogAtom)
  const startPairing = useStartPairing()
  const close = () => setDialog({ kind: 'closed' })
  if (dialog.kind === 'pairing') return <PairingCodeDialog open onOpenChange={close} {...dialog} />
  if (dialog.kind === 'closed') return null
  // Past both checks only the connect state is left.
  const { continueToPairingSessionId: sessionId } = dialog
  const goOn = () => (sessionId ? void startPairing('whatsapp', sessionId) : close())
  return <WhatsAppConnectDialog open onOpenChange={close} onConnected={goOn} />
}
