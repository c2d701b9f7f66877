/*
 * Two round buttons of one shape, one to send and one to stop the agent. The first is a submit
 * button without a handler, so it has to stand in the form that does the sending. The second acts
 * itself, on the chat from the context.
 */
import { cn } from '@lumet/ui/lib/cn'
import { ArrowUp, Square } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useChat } from '@/contexts/chat-context'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { useStopSession } from '@/hooks/use-stop-session'

const ROUND = 'flex size-8 shrink-0 items-center justify-center rounded-full transition-colors'

export function SendButton({ disabled }: { disabled: boolean }) {
  const { t } = useTranslation()
  return (
    <button
      type="submit"
      aria-label={t('shortcuts.sendMessage')}
      data-tutorial="send-button"
      disabled={disabled}
      className={cn(
        ROUND,
        disabled
          ? 'bg-foreground/8 text-foreground/40'
          : 'bg-foreground text-background hover:bg-foreground/85',
      )}
    >
      <ArrowUp className="size-4" />
    </button>
  )
}

export function StopButton() {
  const { t } = useTranslation()
  const { sessionId } = useChat()
  const stopSession = useStopSession()
  const stop = () => {
    stopSession(sessionId)
    // The button goes, and would take the focus along.
    dispatchFocusInputEvent({ sessionId })
  }
  // A button in a form submits it by default; the explicit type keeps a click on Stop from sending
  // the draft.
  return (
    <button
      type="button"
      aria-label={t('chat.stopResponse')}
      onClick={stop}
      className={cn(ROUND, 'bg-foreground text-background hover:bg-foreground/85')}
    >
      <Square className="size-3 fill-current" />
    </button>
  )
}
