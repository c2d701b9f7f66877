/*
 * Renders a button whose form follows from two flags: whether something is chosen and whether the
 * badge is expanded. They decide on padding, background and which kind of label is drawn, and
 * container queries hide the label again when the toolbar gets narrow. The remaining button props
 * are spread behind the badge's own, so a caller's handlers reach the button.
 */
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronDown } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { FadingText } from '@/components/ui/FadingText'

export interface FreeFormInputContextBadgeProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: ReactNode
  label: string
  /**
   * Falls back to the label, so the button keeps its name where a narrow container hides the text.
   */
  ariaLabel?: string
  /** After the label, and only with it. */
  trailingContent?: ReactNode
  /** Invites to a first choice by showing the label. */
  isExpanded?: boolean
  /**
   * Without a choice an expanded label gives way sooner, below the 2xl container width and not
   * just below xl.
   */
  hasSelection?: boolean
  /**
   * Has an effect only together with isExpanded.
   */
  showChevron?: boolean
  tooltip?: ReactNode
  /** The menu that the badge opens is open. */
  isOpen?: boolean
}

/** The look of the toolbar's choices of what the agent gets to see. */
export function FreeFormInputContextBadge({
  icon,
  label,
  ariaLabel = label,
  trailingContent,
  isExpanded = false,
  hasSelection = false,
  showChevron = false,
  tooltip,
  isOpen = false,
  className,
  ...props
}: FreeFormInputContextBadgeProps) {
  // The two labels exclude each other: with a choice and isExpanded false the fading one is drawn,
  // with both true the plain one.
  const isCollapsedChoice = hasSelection && !isExpanded
  const showsLabel = isExpanded || hasSelection
  const badge = (
    <button
      type="button"
      aria-label={ariaLabel}
      className={cn(
        'flex h-7 min-w-6.5 shrink items-center gap-1.5 rounded-md text-sm text-foreground/80 transition-colors',
        'disabled:pointer-events-none disabled:opacity-50 [&_svg]:size-4 [&_svg]:shrink-0',
        showsLabel ? 'px-2' : 'px-1.5',
        isCollapsedChoice ? 'mx-0.5 bg-background shadow-thin' : 'hover:bg-foreground/6',
        isOpen && 'bg-foreground/6',
        className,
      )}
      {...props}
    >
      {icon}
      {isExpanded && (
        <span
          className={cn(
            'max-w-[120px] truncate @max-xl:hidden',
            !hasSelection && 'opacity-80 @max-2xl:hidden',
          )}
        >
          {label}
        </span>
      )}
      {isCollapsedChoice && (
        <FadingText className="max-w-[140px] @max-xl:hidden" fadeWidth={20}>
          {label}
        </FadingText>
      )}
      {showsLabel && trailingContent && (
        <span className="flex min-w-0 items-center @max-2xl:hidden">{trailingContent}</span>
      )}
      {isExpanded && showChevron && (
        <ChevronDown
          className={cn('size-3.5! opacity-60 @max-xl:hidden', !hasSelection && '@max-2xl:hidden')}
        />
      )}
    </button>
  )
  // While the menu is open the tooltip has no content, so it can't lie over the menu.
  if (!tooltip) return badge
  return (
    <Tooltip>
      <TooltipTrigger>{badge}</TooltipTrigger>
      {!isOpen && <TooltipContent side="top">{tooltip}</TooltipContent>}
    </Tooltip>
  )
}
