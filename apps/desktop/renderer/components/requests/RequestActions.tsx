/*
 * Lays out a card's buttons in a fieldset, so that a single `disabled` locks them all, the stop
 * button included. Other props land on the fieldset as well, which lets RequestCard catch clicks
 * on any button inside before the button sees them.
 */
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { Square } from 'lucide-react'
import type { ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'
import { useSessionField } from '@/hooks/use-session-field'
import { useStopSession } from '@/hooks/use-stop-session'

interface RequestActionsProps extends ComponentProps<'fieldset'> {
  /** Of a card that covers the composer. */
  sessionId?: string
}

/** The answers that a card offers, and in its corner what stops the turn, as in the composer. */
export function RequestActions({ sessionId, className, children, ...props }: RequestActionsProps) {
  return (
    <fieldset
      className={cn('flex shrink-0 items-end gap-2 border-t border-border/60 px-4 py-2.5', className)}
      {...props}
    >
      <div className="flex min-h-7 min-w-0 flex-1 flex-wrap items-center gap-2">{children}</div>
      {sessionId !== undefined && <StopTurnButton sessionId={sessionId} />}
    </fieldset>
  )
}

/**
 * A component of its own, so that its hooks run just for cards that have a session.
 */
function StopTurnButton({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation()
  const stopSession = useStopSession()
  // A field that is not known yet counts as not processing, and no button is drawn.
  const isProcessing = useSessionField(sessionId, 'isProcessing') === true
  if (!isProcessing) return null
  return (
    <Button
      type="button"
      size="icon-sm"
      variant="ghost"
      title={t('chat.stopResponse')}
      onClick={() => stopSession(sessionId)}
    >
      <Square className="size-3 fill-current" />
    </Button>
  )
}
