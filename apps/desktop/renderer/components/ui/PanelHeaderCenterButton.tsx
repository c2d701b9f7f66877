/*
 * Draws an icon button that stays clickable inside a header that drags the window, and wraps it in
 * a tooltip if it has one. The other props reach the button itself, so it can also serve as a
 * menu's trigger.
 */
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { cn } from '@lumet/ui/lib/cn'
import type { ComponentProps, ReactNode } from 'react'

export interface PanelHeaderCenterButtonProps extends ComponentProps<'button'> {
  icon: ReactNode
  tooltip?: string
}

/** A small button for the headers of panels. */
export function PanelHeaderCenterButton({
  icon,
  tooltip,
  className,
  ...props
}: PanelHeaderCenterButtonProps) {
  // The tooltip doubles as the accessible name. `props` are spread later, so an explicit
  // `aria-label` wins, and a button without a tooltip needs one.
  const button = (
    <button
      type="button"
      aria-label={tooltip}
      className={cn(
        'titlebar-no-drag inline-flex shrink-0 items-center justify-center rounded-md p-1.5 text-muted-foreground transition-colors',
        'hover:bg-foreground/6 hover:text-foreground active:bg-foreground/11 data-[state=open]:bg-foreground/8',
        'disabled:pointer-events-none disabled:opacity-40 @max-[768px]/shell:p-2 [&_svg:not([class*=size-])]:size-4',
        className,
      )}
      {...props}
    >
      {icon}
    </button>
  )
  if (!tooltip) return button
  return (
    <Tooltip isDescription={false}>
      <TooltipTrigger>{button}</TooltipTrigger>
      <TooltipContent side="bottom">{tooltip}</TooltipContent>
    </Tooltip>
  )
}
