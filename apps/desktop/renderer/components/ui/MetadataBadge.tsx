/*
 * Draws a button that shows a label and, after a dot, a value or a hint icon. The colour goes into
 * the CSS variable `--tint`, from which the classes mix background, text and hover shades, so one
 * prop tints the whole badge.
 */
import { cn } from '@lumet/ui/lib/cn'
import { ChevronDown } from 'lucide-react'
import type { ComponentProps, CSSProperties, ReactNode } from 'react'

/**
 * The button's own `value` attribute is taken out, because here `value` is text to show and never
 * reaches the element.
 */
export interface MetadataBadgeProps extends Omit<ComponentProps<'button'>, 'value'> {
  label: string
  value?: string
  icon?: ReactNode
  /** Stands for the value while there is none. */
  valueHintIcon?: ReactNode
  /** Tints the badge. */
  badgeColor?: string
  /** It can be clicked. */
  interactive?: boolean
  /** What it opens is open. */
  isActive?: boolean
  /**
   * Purely visual: the badge opens nothing by itself. That is up to the handlers passed in the
   * button props.
   */
  showChevron?: boolean
  shadow?: 'minimal' | 'none'
}

/** A thing that is set, with its value, in a touch of its colour. */
export function MetadataBadge({
  label,
  value,
  icon,
  valueHintIcon,
  badgeColor = 'var(--foreground)',
  interactive = false,
  isActive = false,
  showChevron = false,
  shadow = 'minimal',
  className,
  style,
  ...props
}: MetadataBadgeProps) {
  // `interactive` changes the looks alone; a click handler in `props` works without it. `isActive`
  // shows only together with it. The caller's `style` comes after `--tint` and can override it.
  return (
    <button
      type="button"
      style={{ '--tint': badgeColor, ...style } as CSSProperties}
      className={cn(
        'flex h-[30px] min-w-0 shrink-0 items-center gap-1.5 rounded-md px-2.5 text-xs font-medium',
        'bg-[color-mix(in_oklab,var(--tint)_3%,var(--background))] text-[color-mix(in_oklab,var(--tint)_20%,var(--foreground))]',
        interactive ? 'hover:bg-[color-mix(in_oklab,var(--tint)_8%,var(--background))]' : 'cursor-default',
        interactive && isActive && 'bg-[color-mix(in_oklab,var(--tint)_8%,var(--background))]',
        shadow === 'minimal' && 'shadow-minimal',
        className,
      )}
      {...props}
    >
      {icon}
      <span className="truncate">{label}</span>
      {(value || valueHintIcon) && <span className="opacity-50">·</span>}
      {value ? <span className="max-w-[140px] truncate opacity-75">{value}</span> : valueHintIcon}
      {showChevron && <ChevronDown className="size-3 shrink-0 opacity-60" />}
    </button>
  )
}
