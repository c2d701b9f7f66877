/*
 * Shows a bordered notice with an optional icon beside its content. The variant picks the colours
 * and, for errors, the accessible role; Title and Description hang on the component as parts to be
 * placed among its children.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'

/**
 * The keys are also the allowed values of the variant prop, so a new entry here extends the type.
 */
const VARIANTS = {
  warning: 'border-border/50 bg-foreground/5',
  error: 'border-destructive/30 bg-destructive/5',
  info: 'border-info/30 bg-info/5',
  success: 'border-success/30 bg-success/5',
}

export interface Info_AlertProps {
  variant?: keyof typeof VARIANTS
  /** Among other content, with less room above and below. */
  inline?: boolean
  icon?: ReactNode
  children: ReactNode
}

/**
 * Of the variants, error alone gets the alert role, which has screen readers announce it at once.
 */
export function Info_Alert({ variant = 'warning', inline, icon, children }: Info_AlertProps) {
  return (
    <div
      role={variant === 'error' ? 'alert' : undefined}
      className={cn(
        'flex gap-2.5 rounded-lg border px-3.5 text-sm',
        inline ? 'py-2' : 'py-3',
        VARIANTS[variant],
      )}
    >
      {icon && (
        <span className="flex h-5 shrink-0 items-center text-muted-foreground [&_svg:not([class*=size-])]:size-4">
          {icon}
        </span>
      )}
      <div className="min-w-0 wrap-anywhere">{children}</div>
    </div>
  )
}

function Info_AlertTitle({ children }: { children: ReactNode }) {
  return <p className="font-medium">{children}</p>
}

function Info_AlertDescription({ children }: { children: ReactNode }) {
  // The top margin applies when something precedes it, so a description without a title sits
  // flush.
  return <p className="text-foreground/60 not-first:mt-0.5">{children}</p>
}

Info_Alert.Title = Info_AlertTitle
Info_Alert.Description = Info_AlertDescription
