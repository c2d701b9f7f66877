import { Tooltip as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'
import { useLayerStyle } from './floating-layer'

/** Stands once around a page: after one tooltip the next shows at once. */
export function TooltipProvider({
  delayDuration = 400,
  ...props
}: ComponentProps<typeof Primitive.Provider>) {
  return <Primitive.Provider delayDuration={delayDuration} skipDelayDuration={300} {...props} />
}

export const Tooltip = Primitive.Root

export function TooltipTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="tooltip-trigger" {...props} />
}

export function TooltipContent({
  sideOffset = 6,
  className,
  style,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const layer = useLayerStyle('tooltip')
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="tooltip-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          'z-tooltip popover-styled float-motion max-w-72 px-2 py-1 text-xs text-balance select-none',
          className,
        )}
        style={{ ...layer, ...style }}
        {...props}
      />
    </Primitive.Portal>
  )
}
