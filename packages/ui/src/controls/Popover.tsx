import { Popover as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'
import { useLayerStyle } from './floating-layer'
import { FocusReturn, useFocusReturn } from './FocusReturn'

export const Popover = Primitive.Root
export const PopoverAnchor = Primitive.Anchor
export function PopoverTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="popover-trigger" {...props} />
}

export function PopoverContent({
  sideOffset = 6,
  className,
  style,
  onCloseAutoFocus,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const layer = useLayerStyle('dropdown')
  const returnFocus = useFocusReturn(onCloseAutoFocus)
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="popover-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          'z-dropdown popover-styled float-motion max-h-(--radix-popover-content-available-height) max-w-[calc(100vw-24px)] p-3 text-sm outline-none',
          className,
        )}
        style={{ ...layer, ...style }}
        onCloseAutoFocus={returnFocus}
        {...props}
      >
        <FocusReturn to={undefined}>{children}</FocusReturn>
      </Primitive.Content>
    </Primitive.Portal>
  )
}
