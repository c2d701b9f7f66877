/*
 * Wraps the Radix dropdown menu in the app's looks, layers and focus handling. The trigger can
 * keep its hover look while the menu is open, which takes rewriting its classes before they are
 * rendered. The content opens in a portal, yet still reads the focus target from the React tree
 * around it, and uses that when it closes. Items, labels and submenus share their class sets with
 * the context menu, but no key shortcuts are registered here.
 */
import { Check, ChevronRight, Circle } from 'lucide-react'
import { DropdownMenu as Primitive } from 'radix-ui'
import { cloneElement, isValidElement, type ComponentProps, type ReactElement } from 'react'
import { cn } from '../lib/cn'
import { useLayerStyle } from './floating-layer'
import { ReturnAtOnce, useFocusReturn } from './FocusReturn'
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
import { mirrorHoverToOpen } from './mirror-hover'
import { useOpeningPress } from './opening-press'

export const DropdownMenu = Primitive.Root

export interface DropdownMenuTriggerProps extends ComponentProps<typeof Primitive.Trigger> {
  /** The trigger keeps its hover look while its menu is open. */
  autoMirrorHoverToOpen?: boolean
}

/**
 * Mirroring is on by default and works on the finished class string, so the classes are merged
 * first and mirrored last.
 */
export function DropdownMenuTrigger({
  autoMirrorHoverToOpen = true,
  className,
  children,
  ...props
}: DropdownMenuTriggerProps) {
  const mirror = (classes: string) => (autoMirrorHoverToOpen ? mirrorHoverToOpen(classes) : classes)
  // Its own classes are no different from the trigger's to whoever looks at it.
  if (props.asChild && autoMirrorHoverToOpen && isValidElement(children)) {
    // The child's hover classes are out of reach for the trigger's own `className`, so the child
    // is cloned with both sets merged, the trigger's last. The child must pass `className` on to
    // its element for this to show.
    const child = children as ReactElement<{ className?: string }>
    return (
      <Primitive.Trigger data-slot="dropdown-menu-trigger" {...props}>
        {cloneElement(child, { className: mirror(cn('select-none', child.props.className, className)) })}
      </Primitive.Trigger>
    )
  }
  // Also taken with `asChild` when mirroring is off or the child isn't a single element; Radix
  // then joins the class names itself.
  return (
    <Primitive.Trigger
      data-slot="dropdown-menu-trigger"
      className={mirror(cn('select-none', className))}
      {...props}
    >
      {children}
    </Primitive.Trigger>
  )
}

/**
 * For submenu content that should leave its parent's panel; the main content is already in a
 * portal.
 */
export const DropdownMenuPortal = Primitive.Portal

export function DropdownMenuGroup(props: ComponentProps<typeof Primitive.Group>) {
  return <Primitive.Group data-slot="dropdown-menu-group" {...props} />
}

/**
 * Keeps 4px from the trigger unless told otherwise, and 8px from the window's edges.
 */
export function DropdownMenuContent({
  sideOffset = 4,
  className,
  style,
  onCloseAutoFocus,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const layer = useLayerStyle('dropdown')
  // Runs the caller's handler first; if that prevents the default, the focus is left to the
  // caller.
  const returnFocus = useFocusReturn(onCloseAutoFocus)
  // Spread ahead of the other props, so a caller's prop of the same name takes its place.
  const openingPress = useOpeningPress()
  return (
    <Primitive.Portal>
      <Primitive.Content
        {...openingPress}
        data-slot="dropdown-menu-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(PANEL, SCROLLING_PANEL, className)}
        style={{ ...layer, ...style }}
        onCloseAutoFocus={returnFocus}
        {...props}
      >
        <ReturnAtOnce />
        {children}
      </Primitive.Content>
    </Primitive.Portal>
  )
}

/**
 * Choosing an item closes the menu unless its `onSelect` handler prevents the default. The
 * `DESTRUCTIVE` classes go on items of either variant, and `data-variant` carries the difference
 * into the markup.
 */
export function DropdownMenuItem({
  inset,
  variant = 'default',
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Item> & ItemLook) {
  return (
    <Primitive.Item
      data-slot="dropdown-menu-item"
      data-inset={inset || undefined}
      data-variant={variant}
      className={cn(ITEM, DESTRUCTIVE, className)}
      {...props}
    >
      {props.asChild ? children : withCutTexts(children)}
    </Primitive.Item>
  )
}

/**
 * Like a plain item it closes the menu when chosen, so a list for ticking several needs `onSelect`
 * to prevent the default.
 */
export function DropdownMenuCheckboxItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem>) {
  return (
    <Primitive.CheckboxItem
      data-slot="dropdown-menu-checkbox-item"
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

export function DropdownMenuRadioGroup(props: ComponentProps<typeof Primitive.RadioGroup>) {
  return <Primitive.RadioGroup data-slot="dropdown-menu-radio-group" {...props} />
}

/**
 * Needs a `DropdownMenuRadioGroup` around it, whose value decides whether the dot is drawn.
 */
export function DropdownMenuRadioItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.RadioItem>) {
  return (
    <Primitive.RadioItem
      data-slot="dropdown-menu-radio-item"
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
 * Not an item: arrow keys skip it and it can't be chosen.
 */
export function DropdownMenuLabel({
  inset,
  className,
  ...props
}: ComponentProps<typeof Primitive.Label> & Pick<ItemLook, 'inset'>) {
  return (
    <Primitive.Label
      data-slot="dropdown-menu-label"
      data-inset={inset || undefined}
      className={cn(LABEL, className)}
      {...props}
    />
  )
}

/**
 * The negative side margins let the line run 4px past the items on both sides.
 */
export function DropdownMenuSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return (
    <Primitive.Separator
      data-slot="dropdown-menu-separator"
      className={cn('-mx-1 my-1 h-px shrink-0 bg-border', className)}
      {...props}
    />
  )
}

/**
 * Shows a hint only; the key itself has to be handled elsewhere. A long text is cut off with an
 * ellipsis.
 */
export function DropdownMenuShortcut({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      data-slot="dropdown-menu-shortcut"
      className={cn('ml-auto truncate pl-4 text-xs tracking-wide text-muted-foreground', className)}
      {...props}
    />
  )
}

export const DropdownMenuSub = Primitive.Sub

/**
 * Belongs in a `DropdownMenuSub` together with its content, since Radix links the two through that
 * context. The arrow is added after the children, so `asChild` with one element doesn't fit here.
 */
export function DropdownMenuSubTrigger({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & Pick<ItemLook, 'inset'>) {
  return (
    <Primitive.SubTrigger
      data-slot="dropdown-menu-sub-trigger"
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
 * Renders in place unless wrapped in `DropdownMenuPortal`. It hides its overflow instead of using
 * the main content's scrolling look, so a long list needs a `className` that lets it scroll.
 */
export function DropdownMenuSubContent({
  className,
  style,
  ...props
}: ComponentProps<typeof Primitive.SubContent>) {
  const layer = useLayerStyle('dropdown')
  return (
    <Primitive.SubContent
      data-slot="dropdown-menu-sub-content"
      collisionPadding={8}
      className={cn(PANEL, 'overflow-hidden', className)}
      style={{ ...layer, ...style }}
      {...props}
    />
  )
}
