/*
 * Gives the Radix avatar parts the app's default look: a round frame that clips, with a picture or
 * a fallback that fills it. Radix tracks the loading and decides which of the two shows, so both
 * can be placed in one `Avatar`.
 */
import { cn } from '@lumet/ui/lib/cn'
import { Avatar as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'

/**
 * `className` is taken out of the props to be merged; left in the spread, it would replace the
 * defaults.
 */
export function Avatar({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="avatar"
      className={cn('relative flex size-10 shrink-0 overflow-hidden rounded-full', className)}
      {...props}
    />
  )
}

export function AvatarImage({ className, ...props }: ComponentProps<typeof Primitive.Image>) {
  return <Primitive.Image data-slot="avatar-image" className={cn('size-full', className)} {...props} />
}

/** Shown while there is no picture. */
export function AvatarFallback({ className, ...props }: ComponentProps<typeof Primitive.Fallback>) {
  return (
    <Primitive.Fallback
      data-slot="avatar-fallback"
      className={cn('grid size-full place-items-center rounded-full bg-muted', className)}
      {...props}
    />
  )
}
