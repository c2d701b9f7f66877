/*
 * Draws the strip that tells of a lost or pending connection, with up to two buttons. Texts, tone
 * and the offer to retry all come from getTransportBannerCopy, so the component decides nothing
 * about the state itself.
 */
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { useTranslation } from 'react-i18next'
import { getTransportBannerCopy } from './transport-banner'

export interface TransportConnectionBannerProps {
  state: TransportConnectionState
  onRetry: () => void
  /** Where the refused token is kept, and can be replaced. */
  onNewToken?: () => void
}

/**
 * The tone from the copy is the index, so a new tone there needs its classes here.
 */
const TONES = {
  error: 'bg-destructive/10 text-destructive-text',
  warning: 'bg-warning/12 text-warning-text',
  info: 'bg-foreground/5 text-foreground',
}

/** Says why the window's server is out of reach. */
export function TransportConnectionBanner({ state, onRetry, onNewToken }: TransportConnectionBannerProps) {
  const { t } = useTranslation()
  // Whether there is a handler for a new token also decides the wording: with one, a refused token
  // gets the text for a token that the app keeps.
  const { title, description, showRetry, tone } = getTransportBannerCopy(state, Boolean(onNewToken))
  return (
    <div role="status" className={cn('flex shrink-0 items-center gap-4 border-b px-4 py-2', TONES[tone])}>
      <div className="min-w-0 flex-1">
        <p className="truncate text-sm font-medium">{title}</p>
        <p className="text-xs wrap-anywhere opacity-85">{description}</p>
      </div>
      {onNewToken && (
        <Button size="sm" onClick={onNewToken}>
          {t('transport.enterToken')}
        </Button>
      )}
      {showRetry && (
        <Button variant="outline" size="sm" onClick={onRetry}>
          {t('common.retry')}
        </Button>
      )}
    </div>
  )
}
