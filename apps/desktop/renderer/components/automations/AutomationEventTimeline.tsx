/*
 * Lists runs with their status, age and summary, or a short message when there are none. A run
 * with webhook details is a button that unfolds them, while any other is a plain line. Which row
 * is open is kept once for the whole list, so opening one closes the other.
 */
import { cn } from '@lumet/ui/lib/cn'
import { ChevronDown, CircleCheck, CircleX, ShieldAlert, type LucideIcon } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useMinute } from '@/hooks/use-minute'
import type { ExecutionEntry } from '@/lib/automations/execution-entries'
import { formatShortRelativeTime } from '@/lib/automations/run-times'
import { useNavigation } from '@/navigation/navigation-context'
import { WebhookCallDetails } from './WebhookCallDetails'

/**
 * A status added to the entries needs its icon and colour here before the code compiles.
 */
const STATUSES: Record<ExecutionEntry['status'], [icon: LucideIcon, color: string]> = {
  success: [CircleCheck, 'text-success'],
  error: [CircleX, 'text-destructive'],
  blocked: [ShieldAlert, 'text-info'],
}

export interface AutomationEventTimelineProps {
  /** In the order in which they are shown. */
  entries: ExecutionEntry[]
  /** Calls the webhooks of a failed run again. */
  onReplay?: (automationId: string, event: string) => void
}

/** The last runs of an automation. Those that called a webhook open to tell more. */
export function AutomationEventTimeline({ entries, onReplay }: AutomationEventTimelineProps) {
  const { t } = useTranslation()
  // Read once for the list, so that all ages are measured from the same moment.
  const now = useMinute()
  const { navigateToSession } = useNavigation()
  // Kept by id and not by position, so the same run stays open when a newer one pushes it down. An
  // id that is no longer listed opens nothing.
  const [openId, setOpenId] = useState<string | null>(null)
  // This early return has to stay below the hooks, which React needs in the same number and order
  // on each render.
  if (entries.length === 0) {
    return (
      <p className="px-4 py-8 text-center text-sm text-muted-foreground">{t('automations.noActivityYet')}</p>
    )
  }
  return (
    <ul className="divide-y divide-border/60 text-sm">
      {entries.map((entry) => {
        const { id, status, timestamp, sessionId, webhookDetails } = entry
        const [Icon, color] = STATUSES[status]
        const isOpen = id === openId
        // Built apart because the same content goes into either a button or a plain div. The first
        // line is the summary, failing that the error, failing that a dash. An error gets a second
        // line only beside a summary and without webhook details, so it is never shown twice.
        const line = (
          <>
            <Icon className={cn('size-4 shrink-0', color)} />
            <span className="w-20 shrink-0 text-xs text-muted-foreground tabular-nums">
              {formatShortRelativeTime(timestamp, now)}
            </span>
            <span className="flex min-w-0 flex-1 flex-col">
              <span className="truncate">{entry.actionSummary ?? entry.error ?? '—'}</span>
              {/* What a webhook answered stands among its details. */}
              {entry.actionSummary && entry.error && !webhookDetails && (
                <span className="text-xs break-words text-destructive-text">{entry.error}</span>
              )}
            </span>
          </>
        )
        // The links to the session and for a retry stand beside the button, not in it: buttons
        // can't be nested, and a click on them must not toggle the details. Retry needs a failed
        // run, webhook details and a handler, so a blocked run doesn't offer it.
        return (
          <li key={id}>
            <div className="flex items-center gap-3 pr-4">
              {webhookDetails ? (
                <button
                  type="button"
                  aria-expanded={isOpen}
                  className="flex min-w-0 flex-1 items-center gap-2.5 py-2.5 pl-4 text-left -outline-offset-2"
                  onClick={() => setOpenId(isOpen ? null : id)}
                >
                  {line}
                  <ChevronDown
                    className={cn(
                      'size-4 text-muted-foreground transition-transform',
                      isOpen && 'rotate-180',
                    )}
                  />
                </button>
              ) : (
                <div className="flex min-w-0 flex-1 items-center gap-2.5 py-2.5 pl-4">{line}</div>
              )}
              {sessionId && (
                <TextButton onClick={() => navigateToSession(sessionId)}>
                  {t('automations.openSession')}
                </TextButton>
              )}
              {status === 'error' && webhookDetails && onReplay && (
                <TextButton onClick={() => onReplay(entry.automationId, entry.event)}>
                  {t('automations.retry')}
                </TextButton>
              )}
            </div>
            {isOpen && webhookDetails && <WebhookCallDetails details={webhookDetails} />}
          </li>
        )
      })}
    </ul>
  )
}

/**
 * The spread comes last, but the type admits only the handler and the text, so callers can't
 * change the look.
 */
function TextButton(props: { onClick: () => void; children: string }) {
  return (
    <button
      type="button"
      className="shrink-0 rounded-sm text-xs text-accent-text hover:underline"
      {...props}
    />
  )
}
