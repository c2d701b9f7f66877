/*
 * Shows the progress of linking a WhatsApp account, from a spinner through a QR code to a short
 * confirmation or an error. Linking subscribes to the WhatsApp events of the window's workspace
 * and then asks for the connection to start. toPhase turns an event into the phase to show, and
 * the phase alone decides what is rendered. After a connection the confirmation stays for a moment
 * before onConnected is called, which closes the dialog unless the parent gave a callback of its
 * own.
 */
import { errorText } from '@lumet/core/error-text'
import type { WhatsAppUiEvent } from '@lumet/shared/protocol/messaging-types'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import type { TFunction } from 'i18next'
import { useAtomValue } from 'jotai'
import { CircleCheck } from 'lucide-react'
import { QRCodeSVG } from 'qrcode.react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'

/**
 * How long the confirmation can be read before onConnected runs, here 1.2 seconds.
 */
const SHOWN_CONNECTED_MS = 1200

type Phase =
  | { kind: 'starting' }
  | { kind: 'show_qr'; qr: string }
  | { kind: 'connected'; name?: string }
  | { kind: 'error'; message: string }

export interface WhatsAppConnectDialogProps {
  open: boolean
  onOpenChange: (isOpen: boolean) => void
  /** By default the dialog closes itself. */
  onConnected?: () => void
}

/** Links a WhatsApp account, by a code that the phone scans. */
export function WhatsAppConnectDialog({ open, onOpenChange, onConnected }: WhatsAppConnectDialogProps) {
  const { t } = useTranslation()
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('dialog.whatsapp.title')}</DialogTitle>
          <DialogDescription>{t('dialog.whatsapp.description')}</DialogDescription>
        </DialogHeader>
        <Linking onConnected={onConnected ?? (() => onOpenChange(false))} />
        <p className="text-xs text-muted-foreground">{t('dialog.whatsapp.selfChatHint')}</p>
      </DialogContent>
    </Dialog>
  )
}

/** Starts anew whenever the dialog opens. */
function Linking({ onConnected }: { onConnected: () => void }) {
  const { t } = useTranslation()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const [phase, setPhase] = useState<Phase>({ kind: 'starting' })
  // The dialog's default onConnected is a new function on each render. Listed directly among the
  // effect's dependencies, it would end the subscription and start the connection again whenever
  // the parent renders.
  const callbacks = useStableCallbacks({ onConnected })
  useEffect(() => {
    // Until the window has a workspace nothing is subscribed or started. The effect runs again
    // when the id arrives, and the spinner is shown in the meantime.
    if (!workspaceId) return
    let leaving: number | undefined
    // Subscribed before the start is requested, so that an event sent while that call is still
    // running is not missed.
    const undo = window.desktopApi.onWhatsAppEvent((notice) => {
      // Events of other workspaces can arrive here too and must not change this dialog.
      if (notice.workspaceId !== workspaceId) return
      // When toPhase gives nothing, the phase on screen stays: a disconnect without a logout, for
      // instance, leaves the QR code where it is.
      setPhase((shown) => toPhase(notice.event, t) ?? shown)
      if (notice.event.type === 'connected') {
        leaving = window.setTimeout(callbacks.onConnected, SHOWN_CONNECTED_MS)
      }
    })
    window.desktopApi
      .startWhatsAppConnect()
      .catch((error: unknown) => setPhase({ kind: 'error', message: errorText(error) }))
    // Also cancels a pending onConnected: if the dialog is closed 500 ms after the connection, the
    // callback no longer fires at 1,200 ms. When no connection was made, leaving is undefined and
    // clearTimeout ignores it.
    return () => {
      undo()
      clearTimeout(leaving)
    }
  }, [workspaceId, callbacks, t])

  switch (phase.kind) {
    case 'starting':
      return (
        <p role="status" className="flex items-center gap-2">
          <Spinner /> {t('dialog.whatsapp.starting')}
        </p>
      )
    // A later qr event replaces the phase, so the picture changes to the new code without further
    // steps.
    case 'show_qr':
      return (
        <>
          <div className="self-center rounded-lg bg-white p-3">
            <QRCodeSVG aria-label="QR" value={phase.qr} size={240} level="M" />
          </div>
          <p className="whitespace-pre-line">{t('dialog.whatsapp.qrInstructions')}</p>
        </>
      )
    case 'connected':
      return (
        <p role="status" className="flex items-center gap-2">
          <CircleCheck className="size-4 text-success-text" />
          {phase.name
            ? t('dialog.whatsapp.connectedAs', { name: phase.name })
            : t('dialog.whatsapp.connected')}
        </p>
      )
    case 'error':
      return (
        <p role="alert" className="rounded-md bg-destructive/10 p-3 wrap-anywhere text-destructive-text">
          {phase.message}
        </p>
      )
  }
}

/** Nothing for an event that changes nothing here. */
function toPhase(event: WhatsAppUiEvent, t: TFunction): Phase | undefined {
  switch (event.type) {
    case 'qr':
      return { kind: 'show_qr', qr: event.qr }
    case 'connected':
      return { kind: 'connected', name: event.name }
    case 'disconnected':
      return event.loggedOut ? { kind: 'error', message: t('dialog.whatsapp.loggedOut') } : undefined
    // Both come with a message of their own, which is shown as it is, without translation.
    case 'unavailable':
    case 'error':
      return { kind: 'error', message: event.message }
    case 'pairing_code':
      return undefined
  }
}
