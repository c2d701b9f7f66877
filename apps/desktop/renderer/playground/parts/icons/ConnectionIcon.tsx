/*
 * Draws a small square tile with a terminal sign for a connection and, if asked to, wraps it in a
 * tooltip with the connection's name.
 */
import type { LlmConnection } from '@lumet/shared/config/config-types'
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { cn } from '@lumet/ui/lib/cn'
import { SquareTerminal } from 'lucide-react'
import { useTranslation } from 'react-i18next'

export interface ConnectionIconProps {
  /**
   * Callers may leave out the default model; the tooltip then has no second line.
   */
  connection: Pick<LlmConnection, 'name' | 'providerType'> & Partial<Pick<LlmConnection, 'defaultModel'>>
  /** In pixels. */
  size?: number
  className?: string
  /**
   * If it is off, the bare tile is returned, without a trigger around it.
   */
  showTooltip?: boolean
}

/**
 * The sign takes 70% of the tile: at the default of 16 pixels, 11.2 is rounded to 11.
 */
export function ConnectionIcon({ connection, size = 16, className, showTooltip }: ConnectionIconProps) {
  const { t } = useTranslation()
  const tile = (
    <span
      className={cn(
        'inline-flex shrink-0 items-center justify-center rounded-[3px] bg-foreground/10 text-foreground/50',
        className,
      )}
      style={{ width: size, height: size }}
    >
      <SquareTerminal size={Math.round(size * 0.7)} />
    </span>
  )
  if (!showTooltip) return tile
  return (
    <Tooltip>
      <TooltipTrigger>{tile}</TooltipTrigger>
      <TooltipContent side="bottom" sideOffset={4}>
        {connection.name}
        {connection.defaultModel && (
          <div className="text-2xs text-muted-foreground">{t('common.defaultModel')}</div>
        )}
      </TooltipContent>
    </Tooltip>
  )
}
