/*
 * Draws a small label as a text pill or an icon square, and wraps it in a tooltip only when there
 * is text for one.
 */
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'

export interface EntityListBadgeProps {
  children: ReactNode
  /** A pill with text, or a square box with an icon. */
  variant?: 'text' | 'icon'
  /** Classes that set its colours. */
  colorClass?: string
  tooltip?: string
}

export function EntityListBadge({ children, variant = 'text', colorClass, tooltip }: EntityListBadgeProps) {
  // `colorClass` replaces the default colours instead of adding to them, so it has to set both
  // background and text if both should differ from what is inherited.
  const badge = (
    <span
      className={cn(
        'inline-flex h-4.5 shrink-0 items-center justify-center rounded-sm text-2xs font-medium whitespace-nowrap',
        variant === 'text' ? 'px-1.5' : 'w-4.5',
        colorClass ?? 'bg-foreground/5 text-foreground/80',
      )}
    >
      {children}
    </span>
  )
  if (!tooltip) return badge
  return (
    <Tooltip>
      <TooltipTrigger>{badge}</TooltipTrigger>
      <TooltipContent>{tooltip}</TooltipContent>
    </Tooltip>
  )
}
