/*
 * Shows a small ring that fills up with the used share of the context, and a tooltip with the
 * amounts. The status comes from a hook; as long as there is none, nothing is drawn. The ring
 * works out one percentage, and its colour, arc, accessible value and texts all follow from it, so
 * they can't disagree.
 */
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { cn } from '@lumet/ui/lib/cn'
import { useTranslation } from 'react-i18next'
import { useChat } from '@/contexts/chat-context'
import { formatTokenCount, formatUsagePercent, getUsagePercent } from './context-amounts'
import { useContextStatus, type ContextStatus } from './use-context-status'

/**
 * Goes from the highest limit down, so 95 is already the strongest tone and 80 to just under 95
 * the middle one. An unknown share is fainter than a low one.
 */
function toneOf(percent: number | undefined): string {
  if (percent === undefined) return 'text-foreground/45'
  if (percent >= 95) return 'text-destructive'
  return percent >= 80 ? 'text-info' : 'text-foreground/60'
}

/** How much of the model's context the chat has used, once that is known. */
export function ContextUsageIndicator() {
  const status = useContextStatus(useChat().sessionId)
  return status && <ContextRing {...status} />
}

/**
 * What is left in `amounts` is just what getUsagePercent takes.
 */
function ContextRing({ isCompacting, usedDisplay, totalDisplay, ...amounts }: ContextStatus) {
  const { t } = useTranslation()
  const { usedTokens, totalTokens } = amounts
  const percent = getUsagePercent(amounts)
  // The provider's own writing goes first, such as "12.3k"; else the count is formatted. A total
  // of 0 is shown as unknown, like a missing one.
  const texts = {
    percent: percent === undefined ? undefined : formatUsagePercent(percent),
    used: usedDisplay ?? formatTokenCount(usedTokens),
    total: totalDisplay ?? (totalTokens ? formatTokenCount(totalTokens) : t('common.unknown')),
  }
  // Compared with undefined because 0 percent is a known value.
  const isKnown = percent !== undefined
  // A path length of 100 lets the dash be the percentage itself: 25 draws a quarter, from the top
  // because the drawing is turned. At 0 the arc is hidden, since its round ends would still leave
  // a dot.
  return (
    <Tooltip delayDuration={150}>
      <TooltipTrigger>
        <span
          tabIndex={0}
          role="meter"
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={percent}
          aria-label={t(
            isKnown ? 'chat.contextUsage.ariaLabel' : 'chat.contextUsage.ariaLabelUnknown',
            texts,
          )}
          className={cn('grid size-7 shrink-0 place-items-center rounded-md', toneOf(percent))}
        >
          <svg viewBox="0 0 18 18" className="size-4.5 -rotate-90" fill="none" strokeWidth={3}>
            <circle cx={9} cy={9} r={6.5} className="stroke-foreground/10" />
            <circle
              cx={9}
              cy={9}
              r={6.5}
              pathLength={100}
              stroke="currentColor"
              strokeLinecap="round"
              strokeDasharray={`${percent ?? 0} 100`}
              className={cn(
                'transition-[stroke-dasharray] duration-300',
                !percent && 'opacity-0',
                isCompacting && 'animate-pulse',
              )}
            />
          </svg>
        </span>
      </TooltipTrigger>
      <TooltipContent side="top" sideOffset={8} className="w-60 py-2 text-center">
        <p className="text-muted-foreground">{t('chat.contextUsage.title')}</p>
        <p>{t(isKnown ? 'chat.contextUsage.percentUsed' : 'chat.contextUsage.percentUnknown', texts)}</p>
        <p>{t('chat.contextUsage.usedOfTotal', texts)}</p>
        <p className="mt-1 text-[0.6875rem] text-muted-foreground">
          {t(isCompacting ? 'chat.contextUsage.compacting' : 'chat.contextUsage.autoCompact')}
        </p>
      </TooltipContent>
    </Tooltip>
  )
}
