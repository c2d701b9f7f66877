/*
 * Gives the parts of the context menu their styled look and passes all other props through. Root,
 * submenu root and trigger need no styling and are only exported again. Panels share
 * `STYLED_PANEL` and rows share `STYLED_ITEM` with the styled dropdown, so a change to either
 * constant shows in both menus.
 */
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'
import {
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuPortal,
  ContextMenuSeparator,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
} from './ContextMenu'
import { STYLED_ITEM, STYLED_PANEL } from './menu-looks'
import type { StyledPanelWidth } from './StyledDropdown'

export { ContextMenu, ContextMenuSub as StyledContextMenuSub, ContextMenuTrigger } from './ContextMenu'

/**
 * `minWidth` is taken out of the props because it is a class name, which the part below should not
 * receive as a prop.
 */
export function StyledContextMenuContent({
  minWidth = 'min-w-40',
  className,
  ...props
}: ComponentProps<typeof ContextMenuContent> & StyledPanelWidth) {
  return <ContextMenuContent className={cn(STYLED_PANEL, minWidth, className)} {...props} />
}

export function StyledContextMenuItem({ className, ...props }: ComponentProps<typeof ContextMenuItem>) {
  return <ContextMenuItem className={cn(STYLED_ITEM, className)} {...props} />
}

export function StyledContextMenuSeparator({
  className,
  ...props
}: ComponentProps<typeof ContextMenuSeparator>) {
  return <ContextMenuSeparator className={cn('my-0.5 bg-foreground/10', className)} {...props} />
}

export function StyledContextMenuSubTrigger({
  className,
  ...props
}: ComponentProps<typeof ContextMenuSubTrigger>) {
  return <ContextMenuSubTrigger className={cn(STYLED_ITEM, className)} {...props} />
}

/** Overlaps its parent panel a little, so that the way to it has no gap. */
export function StyledContextMenuSubContent({
  minWidth = 'min-w-36',
  sideOffset = -4,
  className,
  ...props
}: ComponentProps<typeof ContextMenuSubContent> & StyledPanelWidth) {
  // The portal is included, so callers place this directly in the submenu. A positive `sideOffset`
  // would open a gap instead of the 4 pixels of overlap.
  return (
    <ContextMenuPortal>
      <ContextMenuSubContent
        sideOffset={sideOffset}
        className={cn(STYLED_PANEL, minWidth, className)}
        {...props}
      />
    </ContextMenuPortal>
  )
}
