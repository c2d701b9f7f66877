/*
 * An on/off switch on Radix's primitive, whose `data-state` drives both the track's colour and the
 * thumb's position.
 */
import { Switch as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'

/**
 * The sizes depend on each other: 30 px less 2 px of padding on either side leaves 26, which is
 * the 14 px thumb plus its 12 px of travel.
 */
export function Switch({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="switch"
      className={cn(
        'inline-flex h-[18px] w-[30px] shrink-0 items-center rounded-full bg-foreground/22 p-0.5 transition-colors hover:bg-foreground/30 active:bg-foreground/36',
        'data-[state=checked]:bg-accent-solid data-[state=checked]:hover:bg-accent-solid/88 data-[state=checked]:active:bg-accent-solid/78',
        'disabled:pointer-events-none disabled:opacity-40',
        className,
      )}
      {...props}
    >
      <Primitive.Thumb className="size-3.5 rounded-full bg-white shadow-xs transition-transform data-[state=checked]:translate-x-3" />
    </Primitive.Root>
  )
}
