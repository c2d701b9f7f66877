/*
 * A choice from a list, built on Radix's select. The root holds the value and the open state, the
 * trigger shows the value, and the content lists the items in a portal. The trigger starts from
 * `FIELD` and so resembles a text field, while panel and rows take their looks from `menu-looks`.
 */
import { Check, ChevronDown } from 'lucide-react'
import { Select as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'
import { useLayerStyle } from './floating-layer'
import { useFocusReturn } from './FocusReturn'
import { FIELD } from './Input'
import { ITEM, PANEL } from './menu-looks'

export const Select = Primitive.Root
export const SelectValue = Primitive.Value

export function SelectTrigger({ className, children, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      data-slot="select-trigger"
      className={cn(
        FIELD,
        'flex h-8 w-fit cursor-default items-center justify-between gap-2 pr-2 pl-2.5 text-left whitespace-nowrap select-none active:bg-muted data-[placeholder]:text-faint-foreground [&>span]:truncate',
        className,
      )}
      {...props}
    >
      {children}
      <Primitive.Icon asChild>
        <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
      </Primitive.Icon>
    </Primitive.Trigger>
  )
}

export function SelectContent({
  className,
  style,
  onCloseAutoFocus,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  // Undefined without a host layer, which leaves the stacking to the classes. A caller's `style`
  // is spread after it and wins.
  const layer = useLayerStyle('dropdown')
  const returnFocus = useFocusReturn(onCloseAutoFocus)
  // Only with `popper` do `sideOffset`, `collisionPadding` and the `--radix-select-*` sizes take
  // effect; Radix's default placement ignores them.
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="select-content"
        position="popper"
        sideOffset={4}
        collisionPadding={8}
        className={cn(
          PANEL,
          'max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width) overflow-hidden p-0',
          className,
        )}
        style={{ ...layer, ...style }}
        onCloseAutoFocus={returnFocus}
        {...props}
      >
        <Primitive.Viewport className="p-1">{children}</Primitive.Viewport>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

export function SelectItem({ className, children, ...props }: ComponentProps<typeof Primitive.Item>) {
  // Radix shows the content of `ItemText` in the trigger too, so the check mark stays outside it;
  // `pr-8` keeps room for the mark.
  return (
    <Primitive.Item data-slot="select-item" className={cn(ITEM, 'rounded-md pr-8', className)} {...props}>
      <Primitive.ItemText>{children}</Primitive.ItemText>
      <Primitive.ItemIndicator className="absolute right-2">
        <Check className="size-3.5 text-foreground" />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  )
}
