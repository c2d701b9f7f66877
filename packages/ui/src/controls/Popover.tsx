/*
 * A panel that opens beside its trigger, built on Radix's popover. The root makes one id and
 * passes it down by context: the trigger wears it, and the content points to it for its name. The
 * content also sorts out stacking and where the focus goes on closing, for itself and for what
 * opens from inside it.
 */
import { Popover as Primitive } from 'radix-ui'
import { createContext, use, useId, type ComponentProps } from 'react'
import { cn } from '../lib/cn'
import { PopoverLayer, useLayerStyle } from './floating-layer'
import { FocusReturn, ReturnAtOnce, useFocusReturn } from './FocusReturn'

const TriggerIdContext = createContext<string | undefined>(undefined)

/** Named after the button that opens it, unless its content has a label. */
export function Popover(props: ComponentProps<typeof Primitive.Root>) {
  return (
    <TriggerIdContext value={useId()}>
      <Primitive.Root {...props} />
    </TriggerIdContext>
  )
}

export const PopoverAnchor = Primitive.Anchor
export function PopoverTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="popover-trigger" id={use(TriggerIdContext)} {...props} />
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
  // An `aria-label` has to switch this reference off, because `aria-labelledby` takes precedence
  // over it.
  const triggerId = use(TriggerIdContext)
  // The caller's handler is taken out of `props` and wrapped here; left in, the later spread would
  // put it in place of `returnFocus`.
  const returnFocus = useFocusReturn(onCloseAutoFocus)
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="popover-content"
        aria-labelledby={props['aria-label'] ? undefined : triggerId}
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
        <ReturnAtOnce />
        <FocusReturn to={undefined}>
          <PopoverLayer>{children}</PopoverLayer>
        </FocusReturn>
      </Primitive.Content>
    </Primitive.Portal>
  )
}
