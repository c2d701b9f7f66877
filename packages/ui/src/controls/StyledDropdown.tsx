/*
 * Gives the parts of the dropdown menu their styled look, as thin wrappers that keep no state.
 * Each joins the shared classes, then its own, then the caller's `className`, and spreads the
 * remaining props last. Root, submenu root, trigger and shortcut pass through unchanged.
 */
import type { ComponentProps } from 'react'
import { cn } from '../lib/cn'
import {
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuPortal,
  DropdownMenuSeparator,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from './DropdownMenu'
import { STYLED_ITEM, STYLED_PANEL } from './menu-looks'

export { DropdownMenu, DropdownMenuShortcut, DropdownMenuSub, DropdownMenuTrigger } from './DropdownMenu'

/**
 * Also used by the styled context menu. A given class replaces the default outright: with
 * `min-w-60`, the panel gets no `min-w-40` at all.
 */
export interface StyledPanelWidth {
  /** A `min-w-*` class. */
  minWidth?: string
}

export function StyledDropdownMenuContent({
  minWidth = 'min-w-40',
  className,
  ...props
}: ComponentProps<typeof DropdownMenuContent> & StyledPanelWidth) {
  return <DropdownMenuContent className={cn(STYLED_PANEL, minWidth, className)} {...props} />
}

export function StyledDropdownMenuItem({ className, ...props }: ComponentProps<typeof DropdownMenuItem>) {
  return <DropdownMenuItem className={cn(STYLED_ITEM, className)} {...props} />
}

export function StyledDropdownMenuSeparator({
  className,
  ...props
}: ComponentProps<typeof DropdownMenuSeparator>) {
  return <DropdownMenuSeparator className={cn('my-0.5 bg-foreground/10', className)} {...props} />
}

/**
 * Uses the same row classes as a plain item, so that both kinds line up in one panel.
 */
export function StyledDropdownMenuSubTrigger({
  className,
  ...props
}: ComponentProps<typeof DropdownMenuSubTrigger>) {
  return <DropdownMenuSubTrigger className={cn(STYLED_ITEM, className)} {...props} />
}

/** Overlaps its parent panel a little, so that the way to it has no gap. */
export function StyledDropdownMenuSubContent({
  minWidth = 'min-w-36',
  sideOffset = -4,
  className,
  ...props
}: ComponentProps<typeof DropdownMenuSubContent> & StyledPanelWidth) {
  // Brings its own portal, so a caller nests it straight inside `DropdownMenuSub`.
  return (
    <DropdownMenuPortal>
      <DropdownMenuSubContent
        sideOffset={sideOffset}
        className={cn(STYLED_PANEL, minWidth, className)}
        {...props}
      />
    </DropdownMenuPortal>
  )
}
