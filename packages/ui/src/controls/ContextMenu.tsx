/*
 * Wraps the Radix context menu in the app's looks, layers and focus handling. The content creates
 * one shortcut registry and passes it down by context; items register their key there, and key
 * presses that reach the content are looked up in it. On closing, the content's focus handler
 * decides where the focus goes. Most parts put their `data-slot` and classes before the caller's
 * props, so a caller can replace the slot name, while `className` is merged instead.
 */
import { Check, ChevronRight, Circle } from 'lucide-react'
import { ContextMenu as Primitive } from 'radix-ui'
import { useState, type ComponentProps } from 'react'
import { cn } from '../lib/cn'
import { useLayerStyle } from './floating-layer'
import { useFocusReturn } from './FocusReturn'
import {
  DESTRUCTIVE,
  ITEM,
  LABEL,
  MARK,
  MARKED_ITEM,
  PANEL,
  SCROLLING_PANEL,
  withCutTexts,
  type ItemLook,
} from './menu-looks'
import { MenuShortcutsContext, createMenuShortcuts, useMenuShortcut } from './menu-shortcuts'
import { useOpeningPress } from './opening-press'

export const ContextMenu = Primitive.Root

export function ContextMenuTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="context-menu-trigger" {...props} />
}

/**
 * The main content brings its own portal; this one is for submenu content, which doesn't.
 */
export const ContextMenuPortal = Primitive.Portal

export function ContextMenuGroup(props: ComponentProps<typeof Primitive.Group>) {
  return <Primitive.Group data-slot="context-menu-group" {...props} />
}

/**
 * `onKeyDown` and `onCloseAutoFocus` are taken out of the props and chained, since the later
 * spread would otherwise replace the menu's own handlers.
 */
export function ContextMenuContent({
  className,
  style,
  onKeyDown,
  onCloseAutoFocus,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const layer = useLayerStyle('dropdown')
  // The creator is passed uncalled, so React runs it for the first render and the registry stays
  // the same while the content is mounted.
  const [shortcuts] = useState(createMenuShortcuts)
  const returnFocus = useFocusReturn(onCloseAutoFocus)
  const openingPress = useOpeningPress()
  return (
    <Primitive.Portal>
      <Primitive.Content
        {...openingPress}
        data-slot="context-menu-content"
        collisionPadding={8}
        className={cn(PANEL, SCROLLING_PANEL, className)}
        style={{ ...layer, ...style }}
        onKeyDown={(event) => {
          // The caller's handler sees the key before the shortcuts do. React events bubble through
          // portals, so keys pressed in a submenu nested here arrive as well.
          onKeyDown?.(event)
          shortcuts.press(event)
        }}
        onCloseAutoFocus={returnFocus}
        {...props}
      >
        <MenuShortcutsContext value={shortcuts}>{children}</MenuShortcutsContext>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

export interface ContextMenuItemProps extends ComponentProps<typeof Primitive.Item>, ItemLook {
  /** The name of a key that runs `onClick` while the menu is open, such as "d" or "Delete". */
  shortcut?: string
}

/**
 * With `asChild` the children go through unwrapped, because Radix then merges the item's props
 * into the child element itself. `data-inset` becomes undefined rather than false, as React would
 * write "false" into the markup and a selector for the bare attribute would still match.
 */
export function ContextMenuItem({
  inset,
  variant = 'default',
  shortcut,
  className,
  children,
  ...props
}: ContextMenuItemProps) {
  // Only `onClick` is handed over, so an action given as `onSelect` isn't what the key runs.
  useMenuShortcut(shortcut, props.onClick)
  return (
    <Primitive.Item
      data-slot="context-menu-item"
      data-inset={inset || undefined}
      data-variant={variant}
      className={cn(ITEM, DESTRUCTIVE, className)}
      {...props}
    >
      {props.asChild ? children : withCutTexts(children)}
      {shortcut && <ContextMenuShortcut>{shortcut}</ContextMenuShortcut>}
    </Primitive.Item>
  )
}

/**
 * Radix draws the indicator while the item is checked or indeterminate, so both states show the
 * same tick. The span around it stays in either case.
 */
export function ContextMenuCheckboxItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem>) {
  return (
    <Primitive.CheckboxItem
      data-slot="context-menu-checkbox-item"
      className={cn(MARKED_ITEM, className)}
      {...props}
    >
      <span className={MARK}>
        <Primitive.ItemIndicator>
          <Check className="size-3.5" />
        </Primitive.ItemIndicator>
      </span>
      {withCutTexts(children)}
    </Primitive.CheckboxItem>
  )
}

/**
 * Holds the chosen value; each radio item inside is checked by comparing its own value with it.
 */
export function ContextMenuRadioGroup(props: ComponentProps<typeof Primitive.RadioGroup>) {
  return <Primitive.RadioGroup data-slot="context-menu-radio-group" {...props} />
}

export function ContextMenuRadioItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.RadioItem>) {
  return (
    <Primitive.RadioItem
      data-slot="context-menu-radio-item"
      className={cn(MARKED_ITEM, className)}
      {...props}
    >
      <span className={MARK}>
        <Primitive.ItemIndicator>
          <Circle className="size-2 fill-current text-foreground" />
        </Primitive.ItemIndicator>
      </span>
      {withCutTexts(children)}
    </Primitive.RadioItem>
  )
}

/**
 * Adds `text-foreground` to the shared label look, which the dropdown menu's label leaves as it
 * is.
 */
export function ContextMenuLabel({
  inset,
  className,
  ...props
}: ComponentProps<typeof Primitive.Label> & Pick<ItemLook, 'inset'>) {
  return (
    <Primitive.Label
      data-slot="context-menu-label"
      data-inset={inset || undefined}
      className={cn(LABEL, 'text-foreground', className)}
      {...props}
    />
  )
}

export function ContextMenuSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return (
    <Primitive.Separator
      data-slot="context-menu-separator"
      className={cn('-mx-1 my-1 h-px shrink-0 bg-foreground/5', className)}
      {...props}
    />
  )
}

/**
 * Only draws the key's name, pushed to the far edge by `ml-auto`. Used by itself it registers
 * nothing; the item's `shortcut` prop does both.
 */
export function ContextMenuShortcut({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      data-slot="context-menu-shortcut"
      className={cn(
        'ml-auto rounded-sm border border-border-strong px-1 text-[10px] leading-4 font-medium opacity-50',
        className,
      )}
      {...props}
    />
  )
}

export const ContextMenuSub = Primitive.Sub

export function ContextMenuSubTrigger({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & Pick<ItemLook, 'inset'>) {
  return (
    <Primitive.SubTrigger
      data-slot="context-menu-sub-trigger"
      data-inset={inset || undefined}
      className={cn(ITEM, className)}
      {...props}
    >
      {withCutTexts(children)}
      <ChevronRight className="-mr-1 ml-auto" />
    </Primitive.SubTrigger>
  )
}

/**
 * Takes the same layer kind as the main content but has no focus or shortcut wiring of its own. A
 * caller's `style` is spread last and wins over the layer's.
 */
export function ContextMenuSubContent({
  className,
  style,
  ...props
}: ComponentProps<typeof Primitive.SubContent>) {
  const layer = useLayerStyle('dropdown')
  return (
    <Primitive.SubContent
      data-slot="context-menu-sub-content"
      collisionPadding={8}
      className={cn(PANEL, 'overflow-hidden', className)}
      style={{ ...layer, ...style }}
      {...props}
    />
  )
}
