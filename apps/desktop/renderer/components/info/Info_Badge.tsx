/*
 * Draws small coloured labels. Info_Badge is the general one, used across the tables;
 * Info_StatusBadge sits on top of it and turns a permission status into a colour and a translated
 * text.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { ComponentProps, ReactNode } from 'react'
import { useTranslation } from 'react-i18next'

const COLORS = {
  success: 'bg-success/8 text-success-text shadow-tinted [--shadow-color:var(--success-rgb)]',
  // The theme's amber, by which the app warns.
  warning: 'bg-info/8 text-info-text shadow-tinted [--shadow-color:var(--info-rgb)]',
  destructive: 'bg-destructive/8 text-destructive-text shadow-tinted [--shadow-color:var(--destructive-rgb)]',
  default: 'bg-foreground/10 text-foreground/70 shadow-tinted [--shadow-color:var(--foreground-rgb)]',
  muted: 'bg-background text-foreground/70 shadow-minimal',
}

export type BadgeColor = keyof typeof COLORS

/**
 * The span's own color attribute is a plain string in its type, so it is left out to make room for
 * the narrower one.
 */
export interface Info_BadgeProps extends Omit<ComponentProps<'span'>, 'color'> {
  color?: BadgeColor
  icon?: ReactNode
}

/**
 * Remaining props reach the outer span, which is how a caller passes a style such as maxWidth. The
 * inner span then cuts the text with an ellipsis, while the icon keeps its size.
 */
export function Info_Badge({ color = 'default', icon, className, children, ...props }: Info_BadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex max-w-full items-center gap-1 rounded-[5px] px-2 py-0.5 text-xs font-medium [&_svg]:size-3',
        COLORS[color],
        className,
      )}
      {...props}
    >
      {icon && <span className="shrink-0">{icon}</span>}
      <span className="truncate">{children}</span>
    </span>
  )
}

/**
 * The const assertion keeps the colours as literals, so they fit BadgeColor without a cast.
 */
const STATUSES = {
  allowed: { color: 'success', text: 'table.statusAllowed' },
  blocked: { color: 'destructive', text: 'table.statusBlocked' },
  'requires-permission': { color: 'warning', text: 'table.statusAsk' },
} as const

export interface Info_StatusBadgeProps extends Omit<Info_BadgeProps, 'color' | 'children'> {
  /** Whoever says nothing allows it. */
  status?: keyof typeof STATUSES | null
  label?: string
}

/**
 * Null and undefined both read as allowed. A given label replaces the translated text but leaves
 * the colour to the status.
 */
export function Info_StatusBadge({ status, label, ...props }: Info_StatusBadgeProps) {
  const { t } = useTranslation()
  const { color, text } = STATUSES[status ?? 'allowed']
  return (
    <Info_Badge color={color} {...props}>
      {label ?? t(text)}
    </Info_Badge>
  )
}
