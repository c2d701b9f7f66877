/*
 * Shows keys of the keyboard as small caps, singly or side by side in a row.
 */
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'

/** One key cap. */
export function Kbd({ className, ...props }: ComponentProps<'kbd'>) {
  // The least width equals the height, so one character gives a square cap and a longer name
  // widens it.
  return (
    <kbd
      data-slot="kbd"
      className={cn(
        'inline-flex h-[18px] min-w-[18px] items-center justify-center rounded-sm border border-border bg-muted px-1 font-sans text-2xs font-medium text-muted-foreground select-none',
        className,
      )}
      {...props}
    />
  )
}

export function KbdGroup({ className, ...props }: ComponentProps<'span'>) {
  return <span className={cn('inline-flex items-center gap-0.5', className)} {...props} />
}
