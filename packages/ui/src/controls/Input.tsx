/*
 * An input element, plus the frame `FIELD` that the select's trigger and the text area also build
 * on.
 */
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'

/**
 * Sets no height or padding: each control adds its own, such as `h-8 px-2.5` below.
 */
export const FIELD =
  'w-full min-w-0 rounded-md border border-border-strong bg-input text-sm text-foreground transition-[border-color,outline-color] outline-2 -outline-offset-1 outline-transparent hover:border-foreground/30 focus-visible:border-transparent focus-visible:outline-ring disabled:pointer-events-none disabled:opacity-50 aria-invalid:border-destructive'

export function Input({ className, ...props }: ComponentProps<'input'>) {
  return <input data-slot="input" className={cn(FIELD, 'h-8 px-2.5', className)} {...props} />
}
