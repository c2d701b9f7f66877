import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'
import { FIELD } from './Input'

/** Grows with its text; bound it with a `max-h-*` class. */
export function Textarea({ className, ...props }: ComponentProps<'textarea'>) {
  return (
    <textarea
      data-slot="textarea"
      className={cn(FIELD, 'field-sizing-content min-h-16 resize-none px-2.5 py-1.5', className)}
      {...props}
    />
  )
}
