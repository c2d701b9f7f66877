import { Slot } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'

const VARIANTS = {
  default: 'bg-foreground text-background hover:bg-foreground/85 active:bg-foreground/75',
  secondary:
    'bg-foreground/7 text-foreground hover:bg-foreground/11 active:bg-foreground/16 data-[state=open]:bg-foreground/11',
  outline:
    'border border-border-strong bg-background text-foreground hover:bg-muted active:bg-foreground/10 data-[state=open]:bg-muted',
  ghost: 'text-foreground hover:bg-foreground/6 active:bg-foreground/11 data-[state=open]:bg-foreground/8',
  destructive: 'bg-destructive-solid text-white hover:bg-destructive-solid/88 active:bg-destructive-solid/78',
  link: 'text-accent-text underline-offset-3 hover:underline active:opacity-75',
}

const SIZES = {
  default: 'h-8 gap-2 rounded-md px-3 text-sm [&_svg:not([class*=size-])]:size-4',
  sm: 'h-7 gap-1.5 rounded-md px-2.5 text-xs [&_svg:not([class*=size-])]:size-3.5',
  lg: 'h-10 gap-2 rounded-lg px-4 text-base [&_svg:not([class*=size-])]:size-4.5',
  icon: 'size-8 rounded-md [&_svg:not([class*=size-])]:size-4',
  'icon-sm': 'size-7 rounded-md [&_svg:not([class*=size-])]:size-3.5',
}

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: keyof typeof VARIANTS
  size?: keyof typeof SIZES
  /** Gives the look to the one child, a link for instance. */
  asChild?: boolean
}

/** Like a plain button it submits the form it stands in, unless its `type` says otherwise. */
export function Button({ variant = 'default', size = 'default', asChild, className, ...props }: ButtonProps) {
  const Element = asChild ? Slot.Root : 'button'
  return (
    <Element
      className={cn(
        'inline-flex shrink-0 items-center justify-center font-medium whitespace-nowrap transition-colors select-none',
        'disabled:pointer-events-none disabled:opacity-40 [&_svg]:shrink-0',
        SIZES[size],
        VARIANTS[variant],
        className,
      )}
      {...props}
      // Also where it opens a menu or has a tooltip, which name it after themselves.
      data-slot="button"
    />
  )
}
