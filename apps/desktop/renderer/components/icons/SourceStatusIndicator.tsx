/*
 * Draws a source's connection status as a coloured dot whose tooltip names and explains it. The
 * status picks the colour as well as the translated texts, and a connected source also gets a
 * pulsing ring of light.
 */
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { cn } from '@lumet/ui/lib/cn'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useTranslation } from 'react-i18next'
import type { SourceConnectionStatus } from '@/lib/source-connection'

/**
 * The Record type makes the compiler ask for a colour whenever a status is added.
 */
const COLORS: Record<SourceConnectionStatus, string> = {
  connected: 'bg-success',
  needs_auth: 'bg-info',
  failed: 'bg-destructive',
  untested: 'bg-foreground/40',
  local_disabled: 'bg-foreground/30',
}

const SIZES = { xs: 'size-1.5', sm: 'size-2', md: 'size-2.5' }

export interface SourceStatusIndicatorProps {
  status?: SourceConnectionStatus
  errorMessage?: string
  size?: keyof typeof SIZES
  className?: string
}

export function SourceStatusIndicator(props: SourceStatusIndicatorProps) {
  // A source without a status counts as untested, so the lookups below find a colour and a text
  // for it.
  const { status = 'untested', errorMessage, size = 'sm', className } = props
  const { t } = useTranslation()
  // The key is built from the status, as in "sourceStatus.needs_auth.description", so a new status
  // needs a label and a description in the translations. The error message is added to this text
  // only when the status is failed.
  const description = t(`sourceStatus.${status}.description`)
  // Both dots lie in the same grid cell, so the pulse spreads from behind the steady dot without
  // taking room of its own.
  return (
    <Tooltip>
      <TooltipTrigger>
        <span
          role="img"
          aria-label={t(`sourceStatus.${status}.label`)}
          className={cn('relative inline-grid shrink-0 *:col-start-1 *:row-start-1', className)}
        >
          {status === 'connected' && (
            <span className={cn('animate-pulse-out rounded-full bg-success/60', SIZES[size])} />
          )}
          <span className={cn('relative rounded-full', SIZES[size], COLORS[status])} />
        </span>
      </TooltipTrigger>
      <TooltipContent side="top">
        <p className="font-medium">{t(`sourceStatus.${status}.label`)}</p>
        <p className="text-foreground/60">
          {status === 'failed' && errorMessage ? nameWith(description, errorMessage) : description}
        </p>
      </TooltipContent>
    </Tooltip>
  )
}
