/*
 * Shows a pairing code in a dialog, with the command to send, a button that copies it, a link to
 * the Telegram bot and the time left. The dialog requests nothing itself: code, error and expiry
 * arrive as props, and they decide whether the body is an error, a waiting message or the code. An
 * error wins over a code that is also there. The countdown sits in a component of its own, so its
 * ticks don't render the rest again.
 */
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { CopyButton } from '@lumet/ui/controls/CopyButton'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { serverNow } from '@lumet/ui/lib/server-clock'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { openOutside } from '@/operations/open-url'

export interface PairingCodeDialogProps {
  open: boolean
  onOpenChange: (isOpen: boolean) => void
  platform: MessagingPlatform
  /** None while it is made. */
  code?: string
  /**
   * A point in time in milliseconds on the server's clock, as Countdown compares it with
   * serverNow(). Without it no countdown is shown.
   */
  expiresAt?: number
  /**
   * Read for Telegram alone. Without it the link to the bot is left out, and the command can still
   * be copied.
   */
  botUsername?: string
  /** Shown in place of the code. */
  error?: string
}

/** Shows the code that a chat must send to be joined to a session. */
export function PairingCodeDialog({ open, onOpenChange, platform, ...shown }: PairingCodeDialogProps) {
  const { t } = useTranslation()
  const { code, expiresAt, botUsername, error } = shown
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent onOpenAutoFocus={focusDialog}>
        <DialogHeader>
          <DialogTitle>{t('dialog.pairingCode.title')}</DialogTitle>
          <DialogDescription>{t(`dialog.pairingCode.instructions.${platform}`)}</DialogDescription>
        </DialogHeader>
        {error && <p className="wrap-anywhere text-destructive-text">{error}</p>}
        {!error && !code && <p role="status">{t('dialog.pairingCode.generating')}</p>}
        {!error && code && (
          <>
            <output className="py-2 text-center font-mono text-4xl tracking-[0.3em]">{code}</output>
            <p>{t(`dialog.pairingCode.sendCommand.${platform}`)}</p>
            <PairCommand command={`/pair ${code}`} />
            {platform === 'whatsapp' && (
              <p className="text-muted-foreground">{t('dialog.pairingCode.whatsappSelfHint')}</p>
            )}
            {platform === 'telegram' && botUsername && <BotLink username={botUsername} />}
            {expiresAt !== undefined && <Countdown expiresAt={expiresAt} />}
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}

/** On the button to copy, its tooltip would take the first Escape. */
function focusDialog(event: Event): void {
  // Without this the dialog would go on to focus its first control after the handler returns.
  event.preventDefault()
  ;(event.currentTarget as HTMLElement).focus()
}

function PairCommand({ command }: { command: string }) {
  const { t } = useTranslation()
  // Both outcomes of the write are handled, so a refused clipboard ends in a toast and not in an
  // unhandled rejection.
  const copy = (text: string) =>
    void navigator.clipboard.writeText(text).then(
      () => toast.success(t('toast.copied')),
      () => toast.error(t('toast.copyFailed')),
    )
  return (
    <div className="flex items-center justify-between rounded-md bg-foreground/5 py-1.5 pr-1.5 pl-3">
      <code className="font-mono">{command}</code>
      <CopyButton text={command} onCopy={copy} />
    </div>
  )
}

function BotLink({ username }: { username: string }) {
  const link = `t.me/${username}`
  return (
    <button
      type="button"
      className="self-start text-accent-text hover:underline"
      onClick={() => openOutside(`https://${link}`)}
    >
      {link}
    </button>
  )
}

function Countdown({ expiresAt }: { expiresAt: number }) {
  const { t } = useTranslation()
  // The function itself is passed, so React calls it for the first value and not on later renders.
  const [now, setNow] = useState(serverNow)
  useEffect(() => {
    // The clock is read again at each tick instead of taking one second off, so ticks that come
    // late don't make the display drift.
    const timer = setInterval(() => setNow(serverNow()), 1000)
    return () => clearInterval(timer)
  }, [])
  // With 65,900 ms left this gives 65, shown as 1:05. A moment already past is held at 0, and less
  // than one full second also counts as expired.
  const seconds = Math.max(0, Math.floor((expiresAt - now) / 1000))
  if (seconds === 0) return <p className="text-destructive-text">{t('dialog.pairingCode.expired')}</p>
  const time = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
  return (
    <p className="text-muted-foreground tabular-nums">
      {t('dialog.pairingCode.expires')} ({time})
    </p>
  )
}
