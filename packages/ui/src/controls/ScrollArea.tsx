import { ScrollArea as Primitive } from 'radix-ui'
import type { ComponentProps, Ref } from 'react'
import { cn } from '../lib/cn'

export interface ScrollAreaProps extends ComponentProps<typeof Primitive.Root> {
  /** The element that scrolls; its first child is the whole content. */
  viewportRef?: Ref<HTMLDivElement>
}

/** Its scroll bars lie over the content, which therefore never moves when they come or go. */
export function ScrollArea({ viewportRef, className, children, ...props }: ScrollAreaProps) {
  return (
    <Primitive.Root
      data-slot="scroll-area"
      scrollHideDelay={400}
      className={cn('relative flex min-h-0 flex-col overflow-hidden', className)}
      {...props}
    >
      <Primitive.Viewport
        ref={viewportRef}
        // Radix lays its content out as a table, in which no text would ever be cut.
        className="min-h-0 w-full flex-1 rounded-[inherit] -outline-offset-2 [&>div]:block!"
      >
        {children}
      </Primitive.Viewport>
      <Bar orientation="vertical" className="w-2" />
      <Bar orientation="horizontal" className="h-2 flex-col" />
    </Primitive.Root>
  )
}

function Bar({ className, ...props }: ComponentProps<typeof Primitive.Scrollbar>) {
  return (
    <Primitive.Scrollbar
      className={cn('fade-motion z-local flex touch-none p-px select-none', className)}
      {...props}
    >
      <Primitive.Thumb className="relative flex-1 rounded-full bg-foreground/18 transition-colors hover:bg-foreground/30 active:bg-foreground/40" />
    </Primitive.Scrollbar>
  )
}
