/*
 * Shows a pattern as a button that copies it, cut to a given width. Short patterns get the bare
 * button; longer ones have the same button wrapped in a tooltip.
 */
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { Info_Badge } from './Info_Badge'

interface PatternBadgeProps {
  pattern: string
  /** In pixels. */
  maxWidth: number
  /** A pattern this long is cut, and a tooltip shows it whole. */
  cutFrom: number
}

/** A click copies the pattern. */
export function PatternBadge({ pattern, maxWidth, cutFrom }: PatternBadgeProps) {
  const { t } = useTranslation()
  // Success and failure are both handled here, so a refused clipboard ends in a toast and not in
  // an unhandled rejection. The full pattern is copied, however little is visible.
  const copy = () =>
    navigator.clipboard.writeText(pattern).then(
      () => toast.success(t('toast.patternCopied')),
      () => toast.error(t('toast.failedToCopyPattern')),
    )
  const badge = (
    <button type="button" onClick={() => void copy()} className="flex rounded-[5px] text-left">
      <Info_Badge color="muted" className="font-mono hover:bg-foreground/5" style={{ maxWidth }}>
        {pattern}
      </Info_Badge>
    </button>
  )
  // Length decides on the tooltip alone; the visible cut comes from maxWidth. With cutFrom 25, a
  // pattern of 24 characters gets none and one of 25 does.
  if (pattern.length < cutFrom) return badge
  return (
    <Tooltip>
      <TooltipTrigger>{badge}</TooltipTrigger>
      <TooltipContent className="max-w-md font-mono break-all">{pattern}</TooltipContent>
    </Tooltip>
  )
}
